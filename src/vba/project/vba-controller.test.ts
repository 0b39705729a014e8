// Macros run in the real threads here, but what they do is played: a run that is stopped,
// fails or floods the memory needs no interpreter.

import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { build } from "esbuild";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { DocumentContent } from "../../core/model/document-model";
import type { MacroSource } from "../../core/model/macro";
import { officePackages } from "../../core/office/office-packages";
import { DocumentStore } from "../../core/store/document-store";
import { fakeFormats } from "../../core/store/testing/fake-formats";
import { documentFiles } from "../../documents/word/document-files";
import { renameWorksheet } from "../../workbook/edits/worksheets/rename-worksheet";
import { workbookFiles } from "../../workbook/files/workbook-files";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import { makeMacroFile, makeVbaProject } from "../testing/macro-project";
import { readVbaProject } from "./read-vba-project";
import { VbaController } from "./vba-controller";

/**
 * Stands in for the interpreter inside the worker; the name of the entry picks what happens.
 * `runs` lives as long as the session, so "run 2" in a message shows that a session was kept and
 * "run 1" that it is new. `loops` posts a message before it starts to spin, since the thread can't
 * send anything afterwards.
 */
const playedSession = `export function createVbaSession() {
  let runs = 0;
  return {
    close() {},
    run(entry, model, { context }) {
      if (entry === "loops") {
        new BroadcastChannel("looping macros").postMessage("one more");
        for (;;);
      }
      if (entry === "floods") for (const kept = []; ; ) kept.push(new Array(1000).fill(runs));
      if (entry === "ends") process.exit(3);
      if (entry === "fails") throw new Error("x".repeat(5000));
      runs += 1;
      const text = entry === "tells" ? JSON.stringify(context.hostSheetAliases) : "run " + runs;
      const outcome = { messages: [{ text, title: "" }], steps: 1 };
      if (entry === "edits") return { ...outcome, changed: 1, model: { ...model, title: "Edited" } };
      if (entry === "spoils") return { ...outcome, changed: 1, model: { ...model, doc: {} } };
      return { ...outcome, changed: 0, model };
    },
  };
}`;

/**
 * One folder with one bundle serves all tests here; it is built once and removed at the end.
 */
let folder: string;
beforeAll(async () => {
  folder = mkdtempSync(path.join(tmpdir(), "tamwick-macros-"));
  // The worker is the real one, bundled into a single file that a thread can load. Just its
  // session module is swapped, by the plugin below.
  await build({
    entryPoints: [path.join(import.meta.dirname, "worker/vba-worker.ts")],
    outfile: path.join(folder, "worker.mjs"),
    bundle: true,
    platform: "node",
    format: "esm",
    logLevel: "warning",
    plugins: [
      {
        name: "played macros",
        setup({ onLoad }) {
          // esbuild takes these contents in place of the file whose path ends this way, so the
          // imports of the real session aren't followed.
          onLoad({ filter: /runtime\/session\.ts$/ }, () => ({ contents: playedSession }));
        },
      },
    ],
  });
});
afterAll(() => rmSync(folder, { recursive: true }));

const project = makeVbaProject([
  { name: "Sheet1", type: "document", source: "" },
  { name: "Main", source: "Sub Hello()\r\nEnd Sub" },
]);

/** On a busy machine threads start late: no time runs out here unless a test says so. */
function controlled(options: { maxProjectSessions?: number } = {}) {
  // `setImmediate` stays real, because `endTimeOfLoops` needs it to get past the current events
  // before it moves the clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const place = scratchFolder();
  const workspace = path.join(place, "workspace");
  // The fakes are the base. Documents, workbooks and packages are the real ones, since the tests
  // open real macro files and apply changes to their models.
  const formats = {
    ...fakeFormats,
    document: documentFiles,
    workbook: workbookFiles,
    packages: officePackages,
  };
  const store = new DocumentStore(path.join(place, "data"), workspace, formats);
  const vba = new VbaController(store, { program: path.join(folder, "worker.mjs"), ...options });
  onTestFinished(() => vba.close());
  async function open(name: string): Promise<string> {
    const file = path.join(workspace, name);
    // The cast merely satisfies the type: the tests also open an `xlsm` through this.
    const extension = path.extname(name).slice(1) as "docm";
    writeFileSync(file, makeMacroFile(extension, project));
    return (await store.open(file)).id;
  }
  // By default the project is kept between runs. Tests that want a throwaway run pass false.
  const run = (id: string, entry: string, retainProject = true) =>
    vba.run(id, { mode: "embedded", entry, retainProject });
  return { store, vba, open, run };
}

const titleOf = ({ model }: { model: unknown }) => (model as DocumentContent).title;

test("a result waits until it is applied, and the project goes on", async () => {
  const { store, vba, open, run } = controlled();
  const id = await open("a.docm");
  const first = await run(id, "edits");
  expect(first).toMatchObject({ changed: 1, projectState: "initialized" });
  // The run has ended with a change, yet the open file isn't dirty: its result is held under a
  // token.
  expect(store.session(id)).toMatchObject({ dirty: false });
  // While that result is pending, another run for the same file is refused.
  await expect(run(id, "edits")).rejects.toThrow("Apply or cancel this file’s previous");

  const view = vba.apply(id, first.token);
  expect(view).toMatchObject({ dirty: true, macrosExecuted: true, macro: { changed: 1 } });
  expect(titleOf(view)).toBe("Edited");
  // A token works once.
  expect(() => vba.apply(id, first.token)).toThrow("This macro result expired.");

  const second = await run(id, "counts");
  // The second run sees the count left by the first, which proves that the same session went on.
  expect(second).toMatchObject({ projectState: "retained", messages: [{ text: "run 2" }] });
  const { editVersion } = store.session(id);
  vba.apply(id, second.token);
  // Applying a result without changes must not count as an edit.
  expect(store.session(id).editVersion).toBe(editVersion);

  await store.save(id, store.session(id).model);
  // Saving ends the kept project, so the next run starts afresh.
  expect(await run(id, "counts")).toMatchObject({ projectState: "initialized" });
});

/**
 * Starts with a space because it is appended to the sentence that says what went wrong.
 */
const wasReset = " VBA project state was reset.";

/** For a macro that loops, its time is over as soon as it has begun. */
function endTimeOfLoops() {
  const loops = new BroadcastChannel("looping macros");
  // The message proves that the worker has reached its loop. Only then is the faked clock moved on
  // by 5 seconds, so a slow start of the thread can't use up the time.
  loops.onmessage = () => setImmediate(() => vi.advanceTimersByTime(5_000));
  onTestFinished(() => loops.close());
}

test.each([
  ["loops", "Macro time limit reached; no changes were applied."],
  ["floods", "Macro memory limit reached; no changes were applied."],
  ["ends", "Macro worker stopped before completion (3). No changes were applied."],
  ["fails", "x".repeat(2000)],
  ["spoils", "Document body is missing."],
])("a macro that %s leaves the file alone, and the next one runs", async (entry, sentence) => {
  const { store, open, run } = controlled();
  const id = await open("a.docm");
  if (entry === "loops") endTimeOfLoops();
  const { model } = store.session(id);
  // First without a kept project, then with one: the second failure has to add that the state was
  // reset. `toThrow` with a string looks for a part of the message, so both may say more than is
  // expected here.
  await expect(run(id, entry, false)).rejects.toThrow(sentence);
  await expect(run(id, entry)).rejects.toThrow(wasReset);
  // The model has to equal the one from before both failures.
  expect(store.session(id)).toMatchObject({ model, dirty: false });
  expect(await run(id, "counts")).toMatchObject({ projectState: "initialized" });
});

test("an edit during the run or after it keeps the result away", async () => {
  const { store, vba, open, run } = controlled();
  const id = await open("a.docm");
  const typed = (title: string) => ({ ...store.session(id).model, title }) as DocumentContent;
  const running = run(id, "edits");
  // The run isn't awaited yet, so this draft lands while the macro is under way and its result is
  // refused on arrival.
  store.draft(id, typed("Typed"));
  await expect(running).rejects.toThrow("The file changed during the macro.");
  const { token } = await run(id, "edits");
  // This time the result is already there. The later draft makes its token useless, and the typed
  // title stays.
  store.draft(id, typed("Typed on"));
  expect(() => vba.apply(id, token)).toThrow("The file changed. Macro changes were not applied.");
  expect(titleOf(store.session(id))).toBe("Typed on");
});

test("files run side by side within limits, and stop when asked", async () => {
  const { vba, open, run } = controlled({ maxProjectSessions: 2 });
  const [a, b, c] = [await open("a.docm"), await open("b.docm"), await open("c.docm")];
  // Both places are taken by macros that don't end. The clock is faked and nobody moves it, so
  // they stop only when told to.
  const running = [run(a, "loops"), run(b, "loops")];
  await expect(run(a, "counts")).rejects.toThrow("already running for this file");
  // Both sessions are busy, so the advice is to wait for a macro to finish.
  await expect(run(c, "counts")).rejects.toThrow("Finish another macro before running this one.");
  vba.cancel(a);
  await expect(running[0]).rejects.toThrow(`Macro cancelled; no changes were applied.${wasReset}`);
  // The cancelled file may run again at once. Its macro ends, but its project is kept and goes on
  // filling one of the two places.
  await run(a, "counts");
  // Now one place is held by an idle project, so the advice changes from waiting to resetting it.
  await expect(run(c, "counts")).rejects.toThrow("Reset a VBA project in another open file");
  // Closing also stops the macro of `b` that still loops, and later runs are refused for good.
  vba.close();
  await expect(running[1]).rejects.toThrow("Macro cancelled");
  await expect(run(c, "counts")).rejects.toThrow("The macro controller is closed.");
});

test("each worksheet keeps its module when names change places", async () => {
  const { store, open, run } = controlled();
  const id = await open("a.xlsm");
  // Renames the worksheet at a position in the current model and stores the result as a draft, as
  // typing would.
  const rename = (at: number, name: string) =>
    store.draft(id, renameWorksheet(store.session(id).model as WorkbookModel, at, name));
  rename(0, "Archive");
  rename(1, "Data");
  await store.save(id, store.session(id).model);
  // This rename comes after the save, so the file on disk still says `Archive` while the open
  // model says `Older`.
  rename(0, "Older");
  const { messages } = await run(id, "tells", false);
  // The keys are lower-cased names as last saved, the values the present ones. A macro that refers
  // to `archive` thus reaches the sheet now called `Older`.
  expect(JSON.parse(messages[0]!.text!)).toEqual({ archive: "Older", data: "Data" });
});

test("an edited project comes as a copy, unless the file changes meanwhile", async () => {
  const { store, vba, open } = controlled();
  const id = await open("a.docm");
  const changes = [{ operation: "add", name: "Fresh", source: "Sub New2()\r\nEnd Sub" }];
  const { archive, snapshot } = await vba.prepareSourceCopy(id, changes);
  // The copy is read from its bytes, so this doesn't depend on what the controller reports.
  expect(readVbaProject(archive, "docm").modules.map(({ name }) => name)).toContain("Fresh");
  const inspection = await vba.inspect(id, { mode: "embedded", changes });
  // The module list includes the planned `Fresh`, but the editing info describes the project as it
  // stands in the open file, where `Fresh` doesn't exist yet.
  expect(inspection).toMatchObject({
    modules: [{ name: "Sheet1" }, { name: "Main" }, { name: "Fresh" }],
    sourceEditing: { modules: ["Sheet1", "Main"] },
  });

  const latest = { ...store.session(id).model, title: "Typed" } as DocumentContent;
  // The caller names the model that it is about to store. The draft that follows, during the
  // preparation, is that same model and so doesn't spoil the copy.
  const copy = vba.prepareSourceCopy(id, changes, { model: latest });
  store.draft(id, latest);
  await expect(copy).resolves.toMatchObject({ model: latest });
  // The snapshot of the first copy was taken before the draft and no longer fits the file.
  expect(() => vba.assertSourceCopyCurrent(id, snapshot)).toThrow("The file changed while");
});

const module = (name: string, source = "") => ({ name, type: "standard" as const, source });

// The sizes lie one above the limits: 512 KiB are 524,288 characters here, and 129 modules stand
// against 128. `a b` is refused for its name, `Main` and `main` for differing in case alone, and
// `A` because its attribute says `B`. The cast lets a mode through that the type forbids.
test.each<[string, MacroSource]>([
  ["Use macro source up to 512 KiB.", { mode: "custom", source: "x".repeat(524_289) }],
  ["up to 128 modules and 2 MiB", { mode: "project", modules: Array(129).fill(module("A")) }],
  ["up to 128 modules and 2 MiB", { mode: "project", modules: [module("a b")] }],
  ["unique, consistent", { mode: "project", modules: [module("Main"), module("main")] }],
  ["unique, consistent", { mode: "project", modules: [module("A", 'Attribute VB_Name = "B"')] }],
  ["no embedded VBA project", { mode: "other" } as unknown as MacroSource],
  ["VBA module changes", { mode: "embedded", changes: [] }],
])("refuses before any thread starts: %s", async (sentence, source) => {
  const { vba, open } = controlled();
  await expect(vba.inspect(await open("a.docm"), source)).rejects.toThrow(sentence);
});
