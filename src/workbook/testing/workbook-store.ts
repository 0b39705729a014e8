import path from "node:path";
import { officePackages } from "../../core/office/office-packages";
import { DocumentStore } from "../../core/store/document-store";
import { fakeFormats } from "../../core/store/testing/fake-formats";
import { workbookFiles } from "../files/workbook-files";

/** The store of the application, for workbooks only. A second one on a folder is as after a crash. */
export function workbookStore(folder: string): DocumentStore {
  return new DocumentStore(path.join(folder, "data"), path.join(folder, "workspace"), {
    ...fakeFormats,
    workbook: workbookFiles,
    packages: officePackages,
  });
}
