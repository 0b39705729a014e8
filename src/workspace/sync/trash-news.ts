// What sync tells people of the Trash: what it has put there, until that is back in its place.

import { readdirSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { safePath } from "../../core/files/safe-path";
import type { SyncMemory } from "./sync-memory";
import type { WorkspaceSync } from "./workspace-sync";

/** What the Trash got last, and when that was told. */
const lastTrash = new WeakMap<SyncMemory, { time: string; paths: readonly string[] }>();

/** Run at the end of a cycle, also of one that breaks off. */
export function tellOfTrash(client: WorkspaceSync) {
  const { memory, takenAway } = client;
  const [first, ...others] = takenAway;
  if (first === undefined) return;
  const [what, are, them] =
    others.length === 0
      ? [`“${first}” was`, "is", "it"]
      : [`“${first}” and ${others.length} more were`, "are", "them"];
  const time = memory.tell(
    `${what} removed on the server, and ${are} now in the Trash of this computer. Open “Files” and “Trash” to restore ${them}.`,
  );
  lastTrash.set(memory, { time, paths: takenAway });
}

/** What stands in its place again is no longer in the Trash. */
export function forgetRestored({ memory, root }: WorkspaceSync) {
  const last = lastTrash.get(memory);
  if (!last?.paths.every((path) => entryAt(safePath(root, path)))) return;
  memory.news.delete(last.time);
  lastTrash.delete(memory);
}

const earlierTrash = ".tamwick-trash";

/** Until lately, all that sync took away went into a folder that no screen shows. */
export function tellOfEarlierTrash({ memory, root, config }: WorkspaceSync): void {
  const folder = path.join(root, earlierTrash);
  if (!entryAt(folder)?.isDirectory() || readdirSync(folder).length === 0) return;
  const sentence = `What sync took away in earlier times is in the hidden folder “${path.join(config.root, earlierTrash)}”. Copy from there what you miss.`;
  if (![...memory.news.values()].includes(sentence)) memory.tell(sentence);
}
