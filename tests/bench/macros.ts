// What a macro costs beside its own work: starting its thread, and the way of the model
// there and back.

import path from "node:path";
import { Worker } from "node:worker_threads";
import { build } from "esbuild";
import { DocumentStore } from "../../src/core/store/document-store";
import { fakeFormats } from "../../src/core/store/testing/fake-formats";
import { scratchFolder } from "../../src/testing/open-application";
import { VbaController } from "../../src/vba/project/vba-controller";
import { workbookFiles } from "../../src/workbook/files/workbook-files";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { largeWorkbook } from "../../src/workbook/testing/sample-workbook";
import { median, milliseconds, printFigure } from "./lib/figures";
import { amount } from "../lib/trial";

const scratch = scratchFolder();
const program = path.join(scratch, "worker.mjs");
await build({
  entryPoints: ["src/vba/project/worker/vba-worker.ts"],
  outfile: program,
  bundle: true,
  platform: "node",
  format: "esm",
});

const store = new DocumentStore(path.join(scratch, "data"), path.join(scratch, "workspace"), {
  ...fakeFormats,
  workbook: workbookFiles,
});
const vba = new VbaController(store, { program, timeout: 30_000 });
const source = 'Sub Hello()\r\nMsgBox "Hello"\r\nEnd Sub';

const mode = "custom" as const;

async function run(id: string) {
  const entry = "TamwickMacro.hello";
  const { token } = await vba.run(id, { mode, source, entry, retainProject: true });
  vba.apply(id, token);
}

/** The panel lists the macros before anybody can run one. */
async function list(id: string) {
  vba.reset(id);
  await vba.inspect(id, { mode, source });
}

async function runOn(model: WorkbookModel) {
  const { id } = store.createFromModel(model, "Large");
  const first = await medianTime(
    () => run(id),
    () => list(id),
  );
  const again = await medianTime(() => run(id));
  vba.reset(id);
  return { first, again };
}

async function medianTime(work: () => Promise<unknown>, prepare = async () => {}) {
  const times: number[] = [];
  for (let turn = 0; turn < amount(9); turn += 1) {
    await prepare();
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  return median(times);
}

function startThread(): Promise<unknown> {
  return new Promise((resolve) => {
    const ask = "require('node:worker_threads').parentPort.postMessage(1)";
    const thread = new Worker(ask, { eval: true });
    thread.on("message", () => resolve(thread.terminate()));
  });
}

const emptyThread = await medianTime(startThread);
const small = await runOn(largeWorkbook(1, 10));
printFigure("A macro of one message, beside an empty thread", {
  time: small.first,
  comparison: emptyThread,
  mark: 4,
});
printFigure("Again, beside 50 ms", { time: small.again, comparison: 50, mark: 1 });

const model = largeWorkbook(5, amount(20_000));
const large = await runOn(model);
const comparison = milliseconds(structuredClone<WorkbookModel>, () => model);
printFigure("On 100,000 cells, beside a copy of them", { time: large.first, comparison, mark: 10 });
printFigure("Again", { time: large.again, comparison, mark: 3 });
vba.close();
