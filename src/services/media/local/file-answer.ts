// Answers a player's request for the bytes of a file. The file is looked at twice, by its
// path and once it is open, so that nothing else can take its place in between.

import { constants, type ReadStream } from "node:fs";
import { lstat, open, type FileHandle } from "node:fs/promises";
import type { AddressAnswer, AddressRequest } from "../../../shell/shell";
import { mediaRange, type ByteRange } from "./byte-range";
import { isPlayable, type Identity, type MediaFile } from "./media-file";

// The first two don't exist on every system. A pipe would hold up an open that waits for it.
const openFlags = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

/** The file has changed, or can't be read. */
const unavailable: AddressAnswer = { status: 409 };

type FileRules = {
  isUntouched: (found: Identity) => boolean;
  stream: (file: FileHandle, range: ByteRange) => ReadStream;
};

export async function fileAnswer(
  { filename, mime, size }: MediaFile,
  { method, headers: asked }: AddressRequest,
  { isUntouched, stream }: FileRules,
): Promise<AddressAnswer> {
  if (method !== "GET" && method !== "HEAD")
    return { status: 405, headers: { Allow: "GET, HEAD" } };
  const headers = {
    "Content-Type": mime,
    "Accept-Ranges": "bytes",
    "Cache-Control": "no-store",
    "X-Content-Type-Options": "nosniff",
  };
  let file: FileHandle | undefined;
  try {
    const found = await lstat(filename);
    if (!isPlayable(found) || !isUntouched(found)) return unavailable;
    file = await open(filename, openFlags);
    const opened = await file.stat();
    if (!isPlayable(opened) || !isUntouched(opened)) return unavailable;

    const range = rangeOf(asked.get("range"), size);
    if (!range) return { status: 416, headers: { ...headers, "Content-Range": `bytes */${size}` } };
    const { start, end, partial } = range;
    const answer = {
      status: partial ? 206 : 200,
      headers: {
        ...headers,
        "Content-Length": String(end - start + 1),
        ...(partial && { "Content-Range": `bytes ${start}-${end}/${size}` }),
      },
    };
    if (method === "HEAD") return answer;
    const body = stream(file, range);
    file = undefined; // the stream closes it
    return { ...answer, body };
  } catch {
    return unavailable;
  } finally {
    await file?.close();
  }
}

function rangeOf(header: string | undefined, size: number): ByteRange | undefined {
  try {
    return mediaRange(header, size);
  } catch {
    return undefined;
  }
}
