// Sends one file to the server in chunks. The server keeps what has arrived: an upload that
// broke off goes on from there the next time. Before it counts, the file is read once more,
// so that no mixture of two versions is ever published.

import { closeSync, constants, openSync, read, readSync } from "node:fs";
import { promisify } from "node:util";
import { safePath } from "../../core/files/safe-path";
import type { StatusError } from "../../core/model/fail";
import { isRecord } from "../../core/model/is-record";
import { syncReply } from "../connection/sync-replies";
import { isCount, isRevision, isServerId } from "./file-list";
import { hashedFile, smallFile } from "./hashed-file";
import { aboutOneEntry } from "./one-entry";
import { isSameContent } from "./same-content";
import type { ServerFileRow } from "./server-rows";
import type { FileBase } from "./sync-state";
import type { RunningCycle } from "./running-cycle";
import type { LocalEntry } from "./workspace-sync";

const largestChunk = 16 * 1024 * 1024; // bytes
const readLater = promisify(read);

/** `replaced` is the version that the file rests on; without it the file is new there. */
export async function upload(
  cycle: RunningCycle,
  relative: string,
  local: LocalEntry,
  replaced?: ServerFileRow,
): Promise<FileBase> {
  const filename = safePath(cycle.root, relative);
  const { size, hash } = local;
  const begun = await syncReply(
    await cycle.request("/uploads", {
      method: "POST",
      body: {
        path: cycle.serverPath(relative),
        total: size,
        sha256: hash,
        ...(replaced && { baseId: replaced.id, baseRevision: replaced.revision }),
      },
    }),
  );
  if (!isBegun(begun, size))
    throw aboutOneEntry("Invalid sync upload offset or chunk acknowledgment");
  const route = `/uploads/${begun.uploadId}`;

  await sendChunks(cycle, { route, filename, size, ...begun });
  if ((await hashNow(cycle, filename)) !== hash) {
    await discardRequest(cycle, route);
    throw changedMeanwhile();
  }
  if (cycle.modeFor(relative) === "two-way") {
    // The answer may get lost. `settleSent` then finds out what became of it.
    cycle.memory.sent.set(relative, { hash, size, uploadId: begun.uploadId });
    cycle.memory.save();
  }
  try {
    const done = await syncReply(
      await cycle.request(`${route}/complete`, { method: "POST", body: {} }),
    );
    if (!isRecord(done) || !isServerId(done.id) || !isRevision(done.revision))
      throw aboutOneEntry("Invalid sync completion acknowledgment; local file retained");
    return { id: done.id, revision: done.revision, hash };
  } catch (error) {
    const { status } = error as Partial<StatusError>;
    if (status === 409) await discardRequest(cycle, route);
    else if (status !== 404) throw error;
    // What has become of the file there shows in the next list. If it was only moved, it stays one.
    cycle.memory.sent.delete(relative);
    // Or an earlier cycle has sent it, and the server has only now completed that.
    const there = (await cycle.fileList()).find(({ path }) => path === relative);
    const isSame = there && (await isSameContent(cycle, there, { path: relative, hash, size }));
    if (!isSame) throw error;
    return { id: there.id, revision: there.revision, hash };
  }
}

/** The server can't keep the file as it is, or something that it doesn't list is in its place. */
export function isRefusedFile(error: unknown): boolean {
  return [409, 413, 422].includes((error as Partial<StatusError>).status ?? 0);
}

function changedMeanwhile(): Error {
  return aboutOneEntry("Local file changed during upload; retrying");
}

type Begun = { uploadId: string; chunkSize: number; offset: number };

async function sendChunks(
  cycle: RunningCycle,
  {
    route,
    filename,
    size,
    chunkSize,
    offset,
  }: Begun & { route: string; filename: string; size: number },
) {
  if (offset >= size) return;
  const file = openSync(filename, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  try {
    while (offset < size) {
      const chunk = Buffer.allocUnsafe(Math.min(chunkSize, size - offset));
      if (!(await isFilled(file, chunk, offset))) throw changedMeanwhile();
      const answer = await cycle.request(route, {
        method: "PUT",
        raw: chunk,
        headers: { "Upload-Offset": String(offset) },
      });
      const acknowledged = await syncReply(answer);
      offset += chunk.length;
      if (!isRecord(acknowledged) || acknowledged.offset !== offset)
        throw aboutOneEntry(
          "Server upload offset acknowledgment did not match the sent chunk; retrying from the server offset",
        );
    }
  } finally {
    closeSync(file);
  }
}

async function isFilled(file: number, chunk: Buffer, offset: number): Promise<boolean> {
  for (let filled = 0; filled < chunk.length;) {
    const place = [file, chunk, filled, chunk.length - filled, offset + filled] as const;
    const read =
      chunk.length > smallFile ? (await readLater(...place)).bytesRead : readSync(...place);
    if (read === 0) return false;
    filled += read;
  }
  return true;
}

/** Nothing for a file that is being written to. */
async function hashNow(cycle: RunningCycle, filename: string): Promise<string | undefined> {
  const checked = () => cycle.assertOpen();
  return hashedFile(filename, checked).then(
    ({ hash }) => hash,
    () => checked() as undefined,
  );
}

/** For requests whose answer says nothing that matters. */
export async function discardRequest(
  cycle: RunningCycle,
  route: string,
  body?: Record<string, unknown>,
): Promise<void> {
  const answer = await cycle.request(route, { method: "DELETE", ...(body && { body }) });
  await answer.body?.cancel();
}

function isBegun(reply: unknown, size: number): reply is Begun {
  if (!isRecord(reply)) return false;
  const { uploadId, chunkSize, offset } = reply;
  return (
    isServerId(uploadId) &&
    isCount(chunkSize, largestChunk) &&
    chunkSize > 0 &&
    isCount(offset, size) &&
    (offset === size || offset % chunkSize === 0)
  );
}
