// Which files the system may hand over, and which part of the application takes them.

import path from "node:path";

type ShellFileKind = "documents" | "spreadsheets" | "photos" | "music" | "video";

const extensions: Record<ShellFileKind, string[]> = {
  documents: ["docx", "doc", "odt", "rtf", "txt", "pdf"],
  spreadsheets: ["xlsx", "xls", "ods", "csv", "tsv"],
  photos: ["jpg", "jpeg", "png"],
  music: ["mp3", "m4a", "aac", "ogg", "opus", "wav", "flac"],
  video: ["mp4", "m4v", "webm", "ogv", "mov"],
};

const kinds = new Map(
  Object.entries(extensions).flatMap(([kind, list]) =>
    list.map((extension) => [`.${extension}`, kind as ShellFileKind]),
  ),
);

/** Nothing for files that are not taken. */
export function shellFileKind(file: string): ShellFileKind | undefined {
  return kinds.get(path.extname(file).toLowerCase());
}

export function extensionsOf(kind: ShellFileKind): string[] {
  return extensions[kind];
}
