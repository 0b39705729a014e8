import path from "node:path";
import { normalizeMacroOffice, restoreMacroOffice } from "../../core/office/macros/macro-office";
import { normalizeStrictOffice } from "../../core/office/strict/strict-office";
import { officeTemplateKind } from "../../core/office/template-kind";
import { DocumentStore } from "../../core/store/document-store";
import { workbookFiles } from "../files/workbook-files";

/** The store of the application, for workbooks only. A second one on a folder is as after a crash. */
export function workbookStore(folder: string): DocumentStore {
  return new DocumentStore(path.join(folder, "data"), path.join(folder, "workspace"), {
    workbook: workbookFiles,
    packages: {
      normalizeMacroOffice,
      restoreMacroOffice,
      normalizeStrictOffice,
      officeTemplateKind,
    },
  });
}
