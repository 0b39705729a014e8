// What sync tells people of the Trash: what it has put there, until that is back in its place.

import { entryAt } from "../../core/files/entry-at";
import { safePath } from "../../core/files/safe-path";
import type { RunningCycle } from "./running-cycle";

/** Run at the end of a cycle, also of one that breaks off. */
export function tellOfTrash(cycle: RunningCycle) {
  const { memory, takenAway, knowledge } = cycle;
  const [first, ...others] = takenAway;
  if (first === undefined) return;
  const [what, are, them] =
    others.length === 0
      ? [`“${first}” was`, "is", "it"]
      : [`“${first}” and ${others.length} more were`, "are", "them"];
  const time = memory.tell(
    `${what} removed on the server, and ${are} now in the Trash of this computer. Open “Files” and “Trash” to restore ${them}.`,
  );
  knowledge.lastTrash = { time, paths: takenAway };
}

/** What stands in its place again is no longer in the Trash. */
export function forgetRestored({ memory, root, knowledge }: RunningCycle) {
  const last = knowledge.lastTrash;
  if (!last?.paths.every((path) => entryAt(safePath(root, path)))) return;
  memory.news.delete(last.time);
  knowledge.lastTrash = undefined;
}
