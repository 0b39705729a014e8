// Converts workbooks outside the main process's own thread, so that no file can stop it and
// nobody has to wait for another one's file.

import { Worker, type WorkerOptions } from "node:worker_threads";
import type { SpreadsheetConversions } from "../../../core/services/conversions";
import type { ConvertedReaders } from "../../../core/store/contract";
import type { WorkbookReadResult } from "../../../workbook/model/read-result";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import type { Answer, Conversion } from "./conversion-messages";

/** In MiB, for a file that opens. Buffers come on top. */
const memory = {
  maxOldGenerationSizeMb: 256,
  // A third of it may move at once into a heap that is full. Node has 16 MiB to spare there, and
  // ends the whole process where they don't do. Node 24 would take more by itself.
  maxYoungGenerationSizeMb: 48,
};

/** `program` is the built file of `conversion-program`. `longestRead` is in milliseconds. */
export function spreadsheetThread(
  program: string,
  { longestRead = 9_000 } = {},
): Required<Pick<ConvertedReaders, "readSpreadsheetFormat">> & SpreadsheetConversions {
  const limits = { resourceLimits: memory };
  return {
    async readSpreadsheetFormat(bytes, extension, ahead) {
      let model: WorkbookModel | undefined;
      const value = await convert(program, { kind: "read", bytes, extension }, limits, {
        take(read) {
          model = read;
          for (const { cells } of read.sheets) ahead?.cells(cells);
          ahead?.model(read);
        },
        longest: longestRead,
        refusal: "This workbook is too complex to open here. The original file is unchanged.",
      });
      return { ...value, model } as WorkbookReadResult;
    },
    writeSpreadsheetFormat: async (model: WorkbookModel, format, options) =>
      (await convert(
        program,
        { kind: "write", model, format, options },
        {},
        {
          refusal: "This workbook is too complex for this format. Nothing was written.",
        },
      )) as Uint8Array,
  };
}

function convert(
  program: string,
  conversion: Conversion,
  limits: WorkerOptions,
  {
    take,
    longest,
    refusal,
  }: { take?: (model: WorkbookModel) => void; longest?: number; refusal: string },
): Promise<Omit<WorkbookReadResult, "model"> | Uint8Array> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(program, {
      workerData: conversion,
      // With source maps, a thread that runs out of memory can end the whole process.
      execArgv: [],
      // The library reports oddities of files, for nobody.
      stdout: true,
      stderr: true,
      ...limits,
    });
    const timer = longest && setTimeout(() => void thread.terminate(), longest);
    const refuse = () => reject(new Error(refusal));
    thread.on("message", (answer: Answer) => {
      if ("model" in answer) return take?.(answer.model);
      if ("value" in answer) return resolve(answer.value);
      const { message, ...more } = answer.error;
      reject(Object.assign(new Error(message), more));
    });
    thread.on("error", refuse);
    thread.on("exit", () => {
      clearTimeout(timer);
      refuse();
    });
  });
}
