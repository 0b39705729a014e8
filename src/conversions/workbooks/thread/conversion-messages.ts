// What the main process and the thread that converts workbooks say to each other.

import type { WorkbookReadResult } from "../../../workbook/model/read-result";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";

export type Conversion =
  | { kind: "read"; bytes: Uint8Array; extension: string }
  | { kind: "write"; model: WorkbookModel; format: string; options: { sheetIndex?: number } };

export type Answer =
  /** Of a file that is read. Comes once more where its formulas could not all stay. */
  | { model: WorkbookModel }
  | { value: Omit<WorkbookReadResult, "model"> | Uint8Array }
  | { error: { message: string; code?: string; status?: number } };
