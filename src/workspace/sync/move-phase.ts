// Folders with the action "Move to server": their files go there for good, to make room
// here. A file is removed here only when the server has given back the very same bytes and
// nobody has touched the file since.

import { createHash } from "node:crypto";
import { safePath } from "../../core/files/safe-path";
import { retireVerifiedFile } from "../helpers/retire-file";
import type { SyncIssue } from "../../core/model/connection-view";
import { requestRevision } from "./download";
import { isRevision, isServerId } from "./file-list";
import { hashedFile, isStill } from "./hashed-file";
import { hasLeft } from "./one-entry";
import type { ServerFileRow } from "./server-rows";
import { upload } from "./upload";
import type { RunningCycle } from "./running-cycle";
import type { BothSides, LocalEntry } from "./workspace-sync";

const pauseAfterFailure = 60_000; // ms

/** A file that can't be moved is told and tried again later; it never ends the cycle. */
export async function moveCycle(
  cycle: RunningCycle,
  { local, remote }: BothSides,
): Promise<SyncIssue[]> {
  const issues: SyncIssue[] = [];
  for (const [relative, entry] of local) {
    if (cycle.modeFor(relative) !== "move") continue;
    cycle.assertOpen();
    const sides = { local: entry, remote: remote.get(relative) };
    const reason = cycle.knowledge.setAside.reason(relative, sides);
    if (reason) {
      issues.push({ path: relative, error: reason });
      continue;
    }
    // Once the server had a copy, the next save would differ from it for good.
    if (cycle.options.isOpen?.(safePath(cycle.root, relative))) continue;
    try {
      await moveFile(cycle, relative, sides);
      cycle.knowledge.setAside.done(relative);
    } catch (error) {
      cycle.assertOpen();
      if (hasLeft(cycle, relative, error)) continue;
      issues.push(cycle.knowledge.setAside.add(relative, sides, error, pauseAfterFailure));
    }
  }
  return issues;
}

async function moveFile(
  cycle: RunningCycle,
  relative: string,
  { local, remote }: { local: LocalEntry; remote: ServerFileRow | undefined },
) {
  const row = remote ?? (await cycle.transferring(relative, () => upload(cycle, relative, local)));
  await verifyRemote(cycle, row, local, relative);
  const filename = safePath(cycle.root, relative);
  const now = await hashedFile(filename, () => cycle.assertOpen());
  if (now.hash !== local.hash || now.size !== local.size)
    throw new Error("Local file changed; retained for the next pass");
  const listed = (await cycle.fileList()).find(({ path }) => path === relative);
  if (listed?.id !== row.id || listed.revision !== row.revision)
    throw new Error("Server copy changed during verification; local file retained");

  cycle.memory.moved.set(relative, { id: row.id, revision: row.revision, hash: local.hash });
  cycle.memory.save({ mustLast: true });
  if (!isStill(filename, now.stamp)) throw new Error("Local file changed; retained");
  await retireVerifiedFile(cycle.root, relative, local, {
    assertCurrent: () => cycle.assertLocalCommit(),
  });
  cycle.knowledge.fingerprints.delete(relative);
}

/** Fails with the code "REMOTE_COPY_DIFFERENT" unless the server has exactly these bytes. */
async function verifyRemote(
  cycle: RunningCycle,
  row: Pick<ServerFileRow, "id" | "revision">,
  { size, hash }: LocalEntry,
  relative: string,
): Promise<void> {
  if (!isServerId(row.id) || !isRevision(row.revision))
    throw new Error("Missing server upload receipt; local file retained");
  const answer = await requestRevision(cycle, row, relative);
  const received = createHash("sha256");
  let count = 0;
  for await (const piece of answer.body ?? []) {
    count += piece.length;
    if (count > size) throw different("Server copy differs; local file retained");
    received.update(piece);
  }
  if (count !== size || received.digest("hex") !== hash)
    throw different(
      "Server copy differs; local file retained. Rename this file or resolve the server copy before moving it.",
    );
}

function different(message: string): Error {
  return Object.assign(new Error(message), { code: "REMOTE_COPY_DIFFERENT" });
}
