// What opening a workbook file gives to the document store.

import type { ModelReadResult } from "../../core/model/document-model";
import type { WorkbookModel } from "./workbook-model";

/** The model is there also when the file may only be looked at. */
export type WorkbookReadResult = ModelReadResult<WorkbookModel>;
