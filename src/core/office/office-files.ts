// An Office package in memory: its parts by name, in their order in the file.
// A part that is replaced keeps its place, a new one goes to the end. Folders
// that the file lists are parts too, with a final "/" and no bytes.

export type OfficeFiles = Map<string, Uint8Array>;

/** A whole file with its parts, which are unpacked once for all who read them. */
export type OfficePackage = { bytes: Uint8Array; files: OfficeFiles };

/** The kinds of files that Office packages hold here. */
export type OfficeKind = "document" | "workbook";
