// A program of its own: converts one workbook and ends. It runs in a thread with limits, since
// files of a few kilobytes can keep the spreadsheet library busy for ever.

import { parentPort, workerData } from "node:worker_threads";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import type { Answer, Conversion } from "./conversion-messages";

const answer = (message: Answer) => parentPort!.postMessage(message);
answer(await convert(workerData as Conversion));

async function convert(conversion: Conversion): Promise<Answer> {
  try {
    return { value: await (conversion.kind === "read" ? read(conversion) : write(conversion)) };
  } catch (error) {
    const { message, code, status } = error as Error & { code?: string; status?: number };
    return { error: { message, ...(code && { code }), ...(status && { status }) } };
  }
}

async function read({ bytes, extension }: Extract<Conversion, { kind: "read" }>) {
  const { needsCodePages, readSpreadsheetFormat } = await import("../spreadsheet-formats");
  if (needsCodePages(bytes, extension)) {
    const { loadCodePages } = await import("../grid-library/spreadsheet-library");
    await loadCodePages();
  }
  let sent: WorkbookModel | undefined;
  const send = (model: WorkbookModel) => {
    if (model !== sent) answer({ model: (sent = model) });
  };
  const { model, ...value } = readSpreadsheetFormat(bytes, extension, send);
  send(model);
  return value;
}

async function write({ model, format, options }: Extract<Conversion, { kind: "write" }>) {
  const { writeSpreadsheetFormat } = await import("../spreadsheet-formats");
  return writeSpreadsheetFormat(model, format, options);
}
