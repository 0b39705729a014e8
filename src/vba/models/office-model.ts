// The Office objects of one run: the only way from a macro to the open file. What there is
// to find stands in tables, `excel` for workbooks and `word` for documents.

import type { DocumentModel } from "../../core/model/document-model";
import type { RichDocument } from "../../documents/model/rich-document";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import type { VbaHost, VbaHostOptions } from "../host";
import { excelObjects } from "./excel/excel-objects";
import type { FileObjects } from "./object-kinds";
import { officeHost } from "./office-host";
import { textObjects } from "./text-objects";
import { wordObjects } from "./word/word-objects";

export function vbaOfficeModel(model: DocumentModel, options: VbaHostOptions = {}): VbaHost {
  return officeHost(fileObjects(model, options));
}

function fileObjects(model: DocumentModel, options: VbaHostOptions): FileObjects {
  switch (model.kind) {
    case "workbook":
      return excelObjects(model as WorkbookModel, options);
    case "document":
      return wordObjects(model as RichDocument, options);
    case "text":
      return textObjects(model, options);
  }
}
