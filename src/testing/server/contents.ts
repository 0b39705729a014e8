// The bytes behind files, films and pictures. They lie on disk, so that a film of 2 GiB
// takes no memory, and leave as a stream, whole or in part.

import { randomUUID } from "node:crypto";
import { mkdirSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";

export type Content = { file: string; size: number; type: string };

/** A text, bytes, or a file on disk, which must stay there. */
export type ContentSource = string | Uint8Array | { file: string };

const types: Record<string, string> = {
  aac: "audio/aac",
  flac: "audio/flac",
  html: "text/html; charset=utf-8",
  jpeg: "image/jpeg",
  jpg: "image/jpeg",
  m3u8: "application/vnd.apple.mpegurl",
  m4a: "audio/mp4",
  m4s: "video/iso.segment",
  m4v: "video/mp4",
  md: "text/markdown; charset=utf-8",
  mkv: "video/x-matroska",
  mov: "video/quicktime",
  mp3: "audio/mpeg",
  mp4: "video/mp4",
  ogg: "audio/ogg",
  opus: "audio/ogg",
  pdf: "application/pdf",
  png: "image/png",
  txt: "text/plain; charset=utf-8",
  wav: "audio/wav",
  webm: "video/webm",
};

export class Contents {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = path.join(folder, "contents");
    mkdirSync(this.#folder);
  }

  /** The name decides the type, unless one is given. */
  keep(name: string, source: ContentSource, type?: string): Content {
    const extension = path.extname(name).slice(1).toLowerCase();
    const known = Object.hasOwn(types, extension) ? types[extension] : "application/octet-stream";
    const file = typeof source === "object" && "file" in source ? source.file : this.newFile();
    if (typeof source === "string" || source instanceof Uint8Array) writeFileSync(file, source);
    return { file, size: statSync(file).size, type: type ?? known };
  }

  newFile(): string {
    return path.join(this.#folder, randomUUID());
  }
}

type ByteRange = { first: number; last: number };

/** The one range that a request names, or nothing when the content doesn't reach so far. */
export function byteRange(header: string, size: number): ByteRange | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? [];
  const range = first
    ? { first: Number(first), last: last ? Math.min(Number(last), size - 1) : size - 1 }
    : { first: Math.max(0, size - Number(last)), last: size - 1 };
  return range.first <= range.last && range.first < size ? range : undefined;
}
