// One open file as its owner, the document store, keeps it, and as the screens see it.

import type { DocumentModel } from "./document-model";

/** The package that a file was opened from, or last saved to, with the model read from it. */
export type SourcePackage<Model = DocumentModel> = { archive: Uint8Array; model: Model };

/** A package with macros. `extension` is its own, without the dot. */
export type MacroPackage = { archive: Uint8Array; extension: string };

export type DocumentSession = {
  /** A random UUID. A recovered file keeps the one of its draft. */
  id: string;
  /** The file that a save writes. Absent for a new file, a converted copy and an earlier version. */
  path?: string | undefined;
  /** Tells the folder of `path` from another one that came to the same place. */
  folder?: string | undefined;
  /** The file that a copy was made from. It is never overwritten. */
  sourcePath?: string | undefined;
  /** Further originals that this file must never overwrite. */
  copySources?: readonly string[] | undefined;
  name: string;
  /** The latest accepted model. */
  model: DocumentModel;
  editable: boolean;
  /** For the user: why the file is read-only, converted, or what is preserved. */
  reason?: string | undefined;
  /** Said beside the reason until the file is saved. */
  unsavedNotice?: string | undefined;
  /** The model differs from the file at `path`, or there is no file. */
  dirty: boolean;
  /** SHA-256 of the file as opened or last saved, in lower-case hex. */
  hash?: string | undefined;
  /** Milliseconds since 1970. */
  savedAt?: number | undefined;
  /** Raised by one with each accepted draft. Absent counts as 0. */
  editVersion?: number | undefined;
  /** The extension the file must keep, with its dot. Absent means the suffix of the kind. */
  extension?: string | undefined;
  /** What a save patches. */
  source?: SourcePackage | undefined;
  /** The original, whose macro parts every save restores. */
  macros?: MacroPackage | undefined;
  /** A macro's result was applied to the model. */
  macrosExecuted?: boolean | undefined;
};

export type DocumentView<Model extends DocumentModel = DocumentModel> = {
  id: string;
  /** The file is still being checked. It can be looked at, and whatever else is asked waits. */
  isOpening?: true | undefined;
  /** Empty where the file has no path yet. */
  path: string;
  name: string;
  model: Model;
  editable: boolean;
  /** Empty where there is nothing to say. */
  reason: string;
  /** Saves patch the package that was opened. */
  imported: boolean;
  dirty: boolean;
  savedAt?: number | undefined;
  /** With its dot. */
  extension: string;
  macrosPreserved: boolean;
  macrosExecuted: boolean;
};

/** One earlier version of a file, as the version history shows it. */
export type FileVersion = {
  id: string;
  /** In bytes. */
  bytes: number;
  /** Milliseconds since 1970. */
  created: number;
};
