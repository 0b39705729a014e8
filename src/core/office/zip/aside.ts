// Compresses and unpacks large parts on other threads, so that this one goes on meanwhile.

import { promisify } from "node:util";
import { deflateRaw, inflateRaw, type ZlibOptions } from "node:zlib";

/** In bytes, unpacked. Smaller parts are done before a thread has begun. */
export const worthAThread = 64 * 1024;

/** As Node gives it with the option `info`. */
export type Inflated = { buffer: Buffer; engine: { bytesWritten: number } };

export const inflateAside = promisify(inflateRaw) as unknown as (
  packed: Uint8Array,
  options: ZlibOptions,
) => Promise<Inflated>;

export function deflateAside(bytes: Uint8Array, options: ZlibOptions): Promise<Uint8Array> {
  // In one piece: each further one would wait until this thread has time for it.
  return deflate(bytes, { ...options, chunkSize: Math.max(worthAThread, bytes.length >> 2) });
}

const deflate = promisify<Uint8Array, ZlibOptions, Buffer>(deflateRaw);
