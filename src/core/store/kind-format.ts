import type { DocumentModel } from "../model/document-model";
import { notAvailable } from "../model/not-available";
import type { OfficeKind } from "../office/office-files";
import type { KindFormat, StoreFormats } from "./contract";

const names: Record<OfficeKind, string> = { document: "Documents", workbook: "Spreadsheets" };

/** What the store was given for a kind, or one sentence where it was given nothing. */
export function kindFormat(formats: StoreFormats, kind: OfficeKind): KindFormat<DocumentModel> {
  const format = formats[kind];
  if (!format) throw new Error(notAvailable(names[kind]));
  return format;
}
