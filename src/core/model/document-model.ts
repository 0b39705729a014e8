// The editable content of one open file, as every part of the application knows
// it. Documents and workbooks are refined above this folder, where their records
// are checked field by field; here stands only what all kinds have in common.
// A model never changes in place: an edit gives a new record.

export type DocumentKind = "document" | "workbook" | "text";

/** A word-processing document. `documents/model` knows all of it. */
export type DocumentContent = {
  readonly kind: "document";
  readonly doc: { readonly type: string };
  readonly title?: string | undefined;
};

/** A spreadsheet. `workbook/model` knows all of it. */
export type WorkbookContent = {
  readonly kind: "workbook";
  readonly sheets: readonly { readonly name: string }[];
};

export type TextModel = {
  readonly kind: "text";
  readonly text: string;
};

export type DocumentModel = DocumentContent | WorkbookContent | TextModel;

/** What every reader of files gives. */
export type ModelReadResult<Model extends DocumentModel = DocumentModel> = {
  model: Model;
  editable: boolean;
  /** For the user: why the file is read-only, or that it was converted. */
  reason?: string | undefined;
  /** Saves are to patch the package that was read, not to write a new one. */
  preserveArchive?: boolean | undefined;
  originalPreserved?: boolean | undefined;
};

const suffixes: Record<DocumentKind, string> = {
  document: ".docx",
  workbook: ".xlsx",
  text: ".txt",
};

/** The extension of a kind's own files, with its dot. */
export function kindSuffix(kind: DocumentKind): string {
  return suffixes[kind];
}
