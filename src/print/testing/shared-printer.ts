import { afterAll } from "vitest";
import type { DocumentModel } from "../../core/model/document-model";
import { createPrintDocument, type PrintPageOptions } from "../page/create-print-document";
import type { PrintDocument } from "../page/print-document";
import { openPrinter, readPages, type Printer } from "./printed-pages";

/**
 * For all tests of the file that asks for it, once and outside of them: starting a browser takes
 * longer than most prints.
 */
export function sharedPrinter() {
  let printer: Promise<Printer> | undefined;
  afterAll(async () => (await printer)?.close());

  const printPdf = async (document: PrintDocument) =>
    (await (printer ??= openPrinter())).print(document);
  return {
    printPdf,
    /** The pages of the PDF. */
    printedPages: async (model: DocumentModel, options?: PrintPageOptions) =>
      readPages((await printPdf(createPrintDocument(model, options))).pdf),
  };
}
