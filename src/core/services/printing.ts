// Printing, PDF files and the text of PDF files, as the core uses them.

import type { PdfExportResult, PrintOptions } from "../bridge/commands";
import type { DocumentContent, DocumentModel } from "../model/document-model";
import type { AppWindow } from "../../shell/shell";

export interface PdfTextController {
  /** An import runs. */
  readonly active: boolean;
  /** Reads the text in a process of its own, one file at a time. */
  extract(bytes: Uint8Array): Promise<unknown>;
  /** Whether an import was running. */
  cancel(): boolean;
}

export type PrintJob = {
  showPreview(parent: AppWindow, defaultPath: string): Promise<{ previewOpened: true }>;
  /** Nothing when the user cancelled. */
  exportPdf(parent: AppWindow, defaultPath: string): Promise<PdfExportResult | undefined>;
  /** Ends when the print dialog is closed. */
  print(parent: AppWindow, defaultPath: string): Promise<void>;
  close(): void | Promise<void>;
};

/** What a print job does, for whoever follows it. */
export type PrintStep =
  /** A page asks for something, and whether that is refused. */
  | { phase: "request"; url: string; cancel: boolean }
  /** What wasn't refused is answered. */
  | { phase: "protocol"; url: string; method: string }
  | { phase: "pagination"; pages: number; worksheet?: object };

export type Printing = {
  /** A document of the extracted text with this page setup. */
  pdfTextModel(text: unknown, layout: object): DocumentContent;
  prepareNativePrint(
    model: DocumentModel,
    options: PrintOptions & {
      title: string;
      /** Files that the PDF must not overwrite. */
      copySources: readonly string[];
      /** Is told of each step. */
      trace?: (step: PrintStep) => void;
    },
    onClosed: () => void,
  ): Promise<PrintJob>;
  /** Ends every job, also those that are still being prepared. Later ones are refused. */
  close(): Promise<void>;
};
