// An Office package in memory: its parts by name, in their order in the file.
// A part that is replaced keeps its place, a new one goes to the end. Folders
// that the file lists are parts too, with a final "/" and no bytes.

export type OfficeFiles = Map<string, Uint8Array>;

/** The kinds of files that Office packages hold here. */
export type OfficeKind = "document" | "workbook";
