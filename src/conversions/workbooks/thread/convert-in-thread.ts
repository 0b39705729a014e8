// Converts workbooks outside the main process's own thread, so that no file can stop it and
// nobody has to wait for an export.

import { MessageChannel, receiveMessageOnPort, Worker } from "node:worker_threads";
import type { SpreadsheetConversions } from "../../../core/services/conversions";
import type { ConvertedReaders } from "../../../core/store/contract";
import type { WorkbookReadResult } from "../../../workbook/model/read-result";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { tooComplex, type Answer, type Conversion, type Task } from "./conversion-messages";

/** `program` is the built file of `conversion-program`. `longestRead` is in milliseconds. */
export function spreadsheetThread(
  program: string,
  { longestRead = 9_000 } = {},
): Required<Pick<ConvertedReaders, "readSpreadsheetFormat">> & SpreadsheetConversions {
  return {
    readSpreadsheetFormat: (bytes, extension) =>
      readNow(program, { kind: "read", bytes, extension }, longestRead),
    writeSpreadsheetFormat: (model: WorkbookModel, format, options) =>
      write(program, { kind: "write", model, format, options }),
  };
}

/** The store wants its answer at once, so the whole process waits. */
function readNow(program: string, conversion: Conversion, longest: number): WorkbookReadResult {
  const signal = new Int32Array(new SharedArrayBuffer(4));
  const { port1, port2 } = new MessageChannel();
  const task: Task = { port: port2, signal, conversion };
  const thread = new Worker(program, { workerData: task, transferList: [port2] });
  thread.on("error", () => {}); // it comes when the refusal below has been given
  Atomics.wait(signal, 0, 0, longest);
  const received = receiveMessageOnPort(port1) as { message: Answer } | undefined;
  void thread.terminate();
  port1.close();
  return valueOf(received?.message ?? { error: { message: tooComplex } }) as WorkbookReadResult;
}

function write(program: string, conversion: Conversion): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(program, { workerData: conversion, stdout: true, stderr: true });
    thread.on("message", (answer: Answer) => {
      try {
        resolve(valueOf(answer) as Uint8Array);
      } catch (error) {
        reject(error as Error);
      }
    });
    const failed = () =>
      reject(new Error("This workbook is too complex for this format. Nothing was written."));
    thread.on("error", failed);
    thread.on("exit", failed);
  });
}

function valueOf(answer: Answer) {
  if ("value" in answer) return answer.value;
  const { message, ...more } = answer.error;
  throw Object.assign(new Error(message), more);
}
