// What turns open files into other formats, and other content into open files.
// Methods, because each takes the refined record of its kind: the commands hand
// over only models that the store has checked.

import type { Picture, DelimitedOptions } from "../bridge/commands";
import type { DocumentContent, WorkbookContent } from "../model/document-model";

export type PictureTools = {
  /** Size, type and data address of a PNG or JPEG picture. */
  pictureInfo(bytes: Uint8Array): Picture;
  /** Fails for a picture that can't be decoded within the limits. */
  validateNativeRaster(
    bytes: Uint8Array,
    limits: { maxBytes: number; maxDimension: number; maxPixels: number },
  ): Promise<{ width: number; height: number }>;
};

export type DocumentTools = {
  /** The page setup of a new document. */
  documentLayout(): object;
  /** One document for each row, its merge fields replaced by the row's values. */
  mergeDocument(model: DocumentContent, headings: string[], rows: string[][]): DocumentContent[];
  /** A DOCX package without a source. */
  writeRichDocument(model: DocumentContent): Uint8Array | Promise<Uint8Array>;
};

export type DocumentConversions = {
  writeDocumentFormat(model: DocumentContent, format: string): Uint8Array | Promise<Uint8Array>;
};

export type WorkbookTools = {
  /** An XLSX package without a source. */
  writeWorkbook(model: WorkbookContent): Uint8Array;
  /** A separate workbook of a sheet's pivot summary and its two source columns. */
  exportExcelPivot(model: WorkbookContent, sheetIndex: number): Uint8Array;
};

export type SpreadsheetConversions = {
  writeSpreadsheetFormat(
    model: WorkbookContent,
    format: string,
    options: { sheetIndex?: number },
  ): Uint8Array | Promise<Uint8Array>;
};

export type DelimitedText = {
  writeDelimited(
    model: WorkbookContent,
    options: DelimitedOptions & { delimiter: "," | "\t" },
  ): Uint8Array;
  decodeDelimited(bytes: Uint8Array): string;
  /** Without a delimiter, the text tells which it uses. */
  parseDelimited(text: string, delimiter?: "\t"): string[][];
};
