// A program of its own: converts one workbook and ends. It runs in a thread with limits, since
// files of a few kilobytes can keep the spreadsheet library busy for ever.
//
// The main process waits for a file that opens, and hears nothing else meanwhile. So a second
// thread stands between the two, which notices when the conversion fails or runs out of memory.

import { parentPort, Worker, workerData } from "node:worker_threads";
import type { Answer, Conversion, Task, WatchedTask } from "./conversion-messages";

const largestHeap = 256; // MiB; buffers come on top

const task = workerData as Task;
if (!("port" in task)) parentPort!.postMessage(await convert(task));
else if (task.isWatched) answer(task, await convert(task.conversion));
else watch(task);

function watch(task: WatchedTask) {
  const thread = new Worker(new URL(import.meta.url), {
    workerData: { ...task, isWatched: true } satisfies Task,
    transferList: [task.port],
    resourceLimits: { maxOldGenerationSizeMb: largestHeap },
    stdout: true, // the library reports oddities of files there, for nobody
    stderr: true,
  });
  thread.on("error", () => {}); // it comes with the end
  thread.on("exit", () => signalEnd(task));
}

/** The main process has the answer before it is woken. */
function answer(task: WatchedTask, message: Answer) {
  task.port.postMessage(message);
  signalEnd(task);
}

function signalEnd({ signal }: WatchedTask) {
  Atomics.store(signal, 0, 1);
  Atomics.notify(signal, 0);
}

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
  return readSpreadsheetFormat(bytes, extension);
}

async function write({ model, format, options }: Extract<Conversion, { kind: "write" }>) {
  const { writeSpreadsheetFormat } = await import("../spreadsheet-formats");
  return writeSpreadsheetFormat(model, format, options);
}
