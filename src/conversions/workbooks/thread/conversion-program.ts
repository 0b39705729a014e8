// A program of its own: converts one workbook and ends. It runs in a thread with limits, since
// files of a few kilobytes can keep the spreadsheet library busy for ever.
//
// The main process waits for a file that opens, and hears nothing else meanwhile. So a second
// thread stands between the two, which notices when the conversion fails or runs out of memory.

import { parentPort, Worker, workerData } from "node:worker_threads";
import type { Answer, Conversion, Task } from "./conversion-messages";
import { tooComplex } from "./conversion-messages";

const largestHeap = 256; // MiB; buffers come on top

const task = workerData as Task;
if ("port" in task) watch(task);
else parentPort!.postMessage(await convert(task));

function watch({ port, signal, conversion }: Extract<Task, { port: unknown }>) {
  let isAnswered = false;
  const answer = (message: Answer) => {
    if (isAnswered) return;
    isAnswered = true;
    port.postMessage(message);
    Atomics.store(signal, 0, 1);
    Atomics.notify(signal, 0);
  };
  const thread = new Worker(new URL(import.meta.url), {
    workerData: conversion,
    resourceLimits: { maxOldGenerationSizeMb: largestHeap },
    stdout: true, // the library reports oddities of files there, for nobody
    stderr: true,
  });
  thread.on("message", answer);
  thread.on("error", () => answer({ error: { message: tooComplex } }));
  thread.on("exit", () => answer({ error: { message: tooComplex } }));
}

async function convert(conversion: Conversion): Promise<Answer> {
  const { readSpreadsheetFormat, writeSpreadsheetFormat } = await import("../spreadsheet-formats");
  try {
    return conversion.kind === "read"
      ? { value: readSpreadsheetFormat(conversion.bytes, conversion.extension) }
      : { value: writeSpreadsheetFormat(conversion.model, conversion.format, conversion.options) };
  } catch (error) {
    const { message, code, status } = error as Error & { code?: string; status?: number };
    return { error: { message, ...(code && { code }), ...(status && { status }) } };
  }
}
