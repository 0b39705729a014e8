// An upload whose answer is lost may have arrived, or still be on its way, and people may move or
// trash its file before anybody knows. So it is noted before it is published. The next cycle looks
// first what became of it.

import { isMissingRoute } from "./folders/folder-rows";
import { listFilesAnew } from "./remote-files";
import type { RunningCycle } from "./running-cycle";
import { isSameContent } from "./same-content";
import type { FileBase, SentFile } from "./sync-state";
import { discardRequest } from "./upload";
import type { BothSides } from "./workspace-sync";

type Upload = SentFile & { path: string };
type Arrived = Pick<FileBase, "id" | "revision">;

/** Run before anything else in a cycle relies on what both sides have. */
export async function settleSent(cycle: RunningCycle, sides: BothSides): Promise<void> {
  const { memory, waiting } = cycle;
  for (const [path, sent] of [...memory.sent]) {
    const upload = { path, ...sent };
    let found = await arrived(cycle, sides, upload);
    if (waiting.has(path)) continue;
    // What is no longer here as it was sent must not appear there later on. The rest is sent on.
    const isStillHere = sides.local.get(path)?.hash === sent.hash;
    if (!found && !isStillHere && !(await isCancelled(cycle, upload))) {
      await listFilesAnew(cycle, sides);
      found = await arrived(cycle, sides, upload);
      if (waiting.has(path)) continue;
    }
    if (found) {
      const { id, revision } = found;
      const { away } = memory.files.get(path) ?? sent;
      memory.agree(path, { id, revision, hash: sent.hash, away });
    } else memory.sent.delete(path);
    memory.save();
  }
}

async function arrived(
  cycle: RunningCycle,
  { remote }: BothSides,
  upload: Upload,
): Promise<Arrived | undefined> {
  const base = cycle.memory.files.get(upload.path);
  const there = remote.get(upload.path);
  if (!there) return base ? undefined : movedUpload(cycle, remote, upload);
  const isAsBefore = there.id === base?.id && there.revision === base.revision;
  return !isAsBefore && (await isSameContent(cycle, there, upload)) ? there : undefined;
}

/** A new file that somebody has moved on the server by now, as it was there before that. */
async function movedUpload(
  cycle: RunningCycle,
  remote: BothSides["remote"],
  upload: Upload,
): Promise<Arrived | undefined> {
  const known = new Set([...cycle.memory.files.values()].map(({ id }) => id));
  for (const row of remote.values()) {
    const { id, revision, size } = row;
    if (known.has(id) || revision === 0 || size !== upload.size) continue;
    if (!(await isSameContent(cycle, row, upload))) continue;
    // Another file may have the same content.
    return (await isCancelled(cycle, upload)) ? undefined : { id, revision: revision - 1 };
  }
  return undefined;
}

/** False for an upload that has ended already: it has arrived. */
async function isCancelled(cycle: RunningCycle, { uploadId }: Upload): Promise<boolean> {
  try {
    await discardRequest(cycle, `/uploads/${uploadId}`);
    return true;
  } catch (error) {
    if (isMissingRoute(error)) return false;
    throw error;
  }
}
