// What the document store costs the main process, beside a bare script that makes the
// same JSON, reads, hashes and synced writes and checks nothing.

import { createHash } from "node:crypto";
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
  writeSync,
} from "node:fs";
import path from "node:path";
import type { TextModel } from "../../src/core/model/document-model";
import { DocumentStore } from "../../src/core/store/document-store";
import { fakeFormats } from "../../src/core/store/testing/fake-formats";
import { scratchFolder } from "../../src/testing/open-application";
import { printFigure } from "./lib/figures";
import { amount } from "../lib/trial";

const mebibyte = 1024 * 1024;
const scratch = scratchFolder();
const workspace = path.join(scratch, "workspace");

await measureText("Latin", "A line of a long text that somebody has typed.\n");
await measureText("Greek", "Μια γραμμή ενός μεγάλου κειμένου.\n");
await measureList();

async function measureText(script: string, line: string) {
  const store = new DocumentStore(path.join(scratch, "data"), workspace, fakeFormats);
  const text = line.repeat(Math.floor((4 * mebibyte) / Buffer.byteLength(line)) - 1);
  const [file, bareFile] = ["saved", "bare"].map((name) => path.join(scratch, `${name}.txt`));
  writeFileSync(file, text);
  writeFileSync(bareFile, text);
  const { id } = await store.open(file);
  let edits = 0;
  const edited = (): TextModel => ({ kind: "text", text: flat(`${(edits += 1)} ${text}`) });

  await measure(`Draft of a 4 MiB text in ${script}`, 1.5, edited, {
    time: (model) => store.draft(id, model),
    comparison: bareDraft,
  });
  await measure(`Save of a 4 MiB text in ${script}`, 1.5, edited, {
    time: (model) => store.save(id, model),
    comparison: (model) => bareSave(bareFile, model),
  });
}

/** Every status carries the list of drafts. */
async function measureList() {
  const data = path.join(scratch, "many");
  const recovery = path.join(data, "recovery");
  mkdirSync(recovery, { recursive: true });
  const model = { kind: "text", text: "x".repeat(5 * mebibyte) };
  for (let updated = 0; updated < amount(50); updated += 1) {
    const id = crypto.randomUUID();
    const draft = { version: 1, id, name: "a.txt", model, updated };
    writeFileSync(path.join(recovery, `${id}.json`), JSON.stringify(draft));
  }
  const start = () => new DocumentStore(data, workspace, fakeFormats);
  const running = start();
  running.recovery();
  // A status may take 5 ms more than a small command.
  const allowed = () => new Promise((resolve) => setTimeout(resolve, 5));
  const runs = { time: (store: DocumentStore) => store.recovery(), comparison: allowed };
  await measure("First list of 50 drafts of 5 MiB, beside 5 ms", 1, start, runs);
  await measure("The list from then on, beside 5 ms", 1, () => running, runs);
}

/** Takes turns, so that both meet the same moods of the disk. */
async function measure<Input>(
  scenario: string,
  mark: number,
  prepare: () => Input,
  runs: Record<"time" | "comparison", (input: Input) => unknown>,
) {
  const times = { time: [] as number[], comparison: [] as number[] };
  for (let turn = 0; turn < amount(21); turn += 1)
    for (const name of ["time", "comparison"] as const) {
      const input = prepare();
      const start = performance.now();
      await runs[name](input);
      times[name].push(performance.now() - start);
    }
  const median = (list: number[]) => list.sort((one, other) => one - other)[list.length >> 1];
  printFigure(scenario, { time: median(times.time), comparison: median(times.comparison), mark });
}

/** Texts that were just put together are copied into one piece when they are first read. */
function flat(text: string): string {
  text.charCodeAt(0);
  return text;
}

function bareDraft(model: TextModel) {
  const file = path.join(scratch, "draft.json");
  const json = JSON.stringify({ id: "draft", model, updated: Date.now() });
  syncedWrite(`${file}.new`, Buffer.from(json));
  renameSync(`${file}.new`, file);
}

function bareSave(file: string, model: TextModel) {
  const hashOf = (name: string) => sha256(readFileSync(name));
  const bytes = Buffer.from(model.text);
  const kept = `${file}.${sha256(bytes)}`;
  hashOf(file); // Did somebody else change it?
  bareDraft(model);
  syncedWrite(path.join(scratch, "note.json"), Buffer.from(file));
  syncedWrite(`${file}.new`, bytes);
  hashOf(file); // And since then?
  syncedWrite(path.join(scratch, "version.json"), Buffer.from(file));
  renameSync(file, kept);
  hashOf(kept); // And at the last moment?
  renameSync(`${file}.new`, file);
  rmSync(path.join(scratch, "draft.json"));
}

function sha256(bytes: Uint8Array): string {
  return createHash("sha256").update(bytes).digest("hex");
}

function syncedWrite(file: string, bytes: Uint8Array) {
  const opened = openSync(file, "w");
  writeSync(opened, bytes);
  fsyncSync(opened);
  closeSync(opened);
}
