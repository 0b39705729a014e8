// What the main process and the thread that converts workbooks say to each other.

import type { MessagePort } from "node:worker_threads";
import type { WorkbookReadResult } from "../../../workbook/model/read-result";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";

export type Conversion =
  | { kind: "read"; bytes: Uint8Array; extension: string }
  | { kind: "write"; model: WorkbookModel; format: string; options: { sheetIndex?: number } };

export type Task = Conversion | WatchedTask;

/**
 * The thread watches over another one, which answers to the port. The signal comes when that
 * one has answered or ended.
 */
export type WatchedTask = {
  port: MessagePort;
  signal: Int32Array;
  conversion: Conversion;
  isWatched?: true;
};

export type Answer =
  | { value: WorkbookReadResult | Uint8Array }
  | { error: { message: string; code?: string; status?: number } };

export const tooComplex =
  "This workbook is too complex to open here. The original file is unchanged.";
