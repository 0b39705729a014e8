// Opens any file that the application can edit. The text of a PDF opens as a new
// document, because the PDF itself can't be changed.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import { explainedRead } from "../files/explained";
import { readRegularFile } from "../files/read-regular-file";
import type { DocumentView } from "../model/document-session";
import { openDrafts } from "./open-drafts";

const pdfCopyNotice =
  "Imported PDF text copy. Layout, pictures, forms and annotations are not imported. Scanned pages need OCR. The original PDF is unchanged.";

type OpenOptions = {
  textAsWorkbook?: boolean;
  preferredKind?: "document" | "workbook";
};

/** Nothing when the window began to close while a PDF was being read. */
export async function openLocal(
  zezavav: Zezavav,
  file: string,
  options: OpenOptions = {},
): Promise<DocumentView | null> {
  try {
    if (path.extname(file).toLowerCase() === ".pdf") return await openPdfText(zezavav, file);
    return await zezavav.store.open(file, options);
  } catch (error) {
    throw explainedRead(error, path.basename(file));
  }
}

async function openPdfText(zezavav: Zezavav, file: string): Promise<DocumentView | null> {
  const { services, store } = zezavav;
  const text = await services.pdfImport.extract(readRegularFile(file));
  if (zezavav.closing || zezavav.closePending) return null;
  const model = services.printing.pdfTextModel(text, services.documentTools.documentLayout());
  const [view] = openDrafts(store, [
    { model, name: path.parse(file).name, notice: pdfCopyNotice, sourcePath: path.resolve(file) },
  ]);
  return view;
}
