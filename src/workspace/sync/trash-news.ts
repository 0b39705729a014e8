// What sync tells people of the Trash: what it has put there, until that has left it.

import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { payloadOf } from "../files/workspace-operation";
import type { RunningCycle } from "./running-cycle";

/** Run at the end of a cycle, also of one that breaks off. */
export function tellOfTrash(cycle: RunningCycle) {
  const { memory, takenAway } = cycle;
  const [first, ...others] = takenAway.keys();
  if (first === undefined) return;
  const [what, are, them] =
    others.length === 0
      ? [`“${first}” was`, "is", "it"]
      : [`“${first}” and ${others.length} more were`, "are", "them"];
  const time = memory.tell(
    `${what} removed on the server, and ${are} now in the Trash of this computer. Open “Files” and “Trash” to restore ${them}.`,
  );
  memory.trashed.set(time, [...takenAway.values()]);
}

/** It may have been restored to any place, or be gone for good. */
export function forgetRestored({ memory, root }: RunningCycle) {
  for (const [time, ids] of memory.trashed) {
    const isThere = (id: string) => entryAt(path.join(root, payloadOf(id))) !== undefined;
    if (memory.news.has(time) && ids.some(isThere)) continue;
    memory.news.delete(time);
    memory.trashed.delete(time);
  }
}
