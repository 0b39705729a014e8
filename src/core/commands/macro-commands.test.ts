import {
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { sha256 } from "../files/sha256";
import type { VbaController, VbaSourceFiles } from "../services/macros";
import { documentOf, fake, testZezavav } from "../testing/test-zezavav";

const sourceFiles = fake<VbaSourceFiles>({
  writeVbaSourceFile: (file, source, { commitCopy }) => commitCopy(file, Buffer.from(source)),
});

const header = "VERSION 1.0 CLASS\nBEGIN\n  MultiUse = -1  'True\nEND\n";

test.each([
  ["standard", "Sub A()", "Timer.bas", "Sub A()"],
  ["class", "Dim a", "Timer.cls", `${header}Attribute VB_Name = "Timer"\nDim a`],
  ["class", 'attribute vb_name = "T"', "Timer.cls", `${header}attribute vb_name = "T"`],
] as const)(
  "a %s module is written as other programs read it",
  async (type, source, name, content) => {
    const { run, shell, store } = testZezavav({ services: { vbaSourceFiles: sourceFiles } });
    shell.answerDialog("chooseTarget", ({ path: proposed }) => proposed);
    const written = await run("vbaExport", { source, type, moduleName: "Timer" });
    expect(written?.path).toBe(path.join(store.workspace, "Macros", name));
    expect(readFileSync(written!.path, "utf8")).toBe(content);
  },
);

test("a module name that no module can have is refused before the dialog", async () => {
  const { run, shell } = testZezavav({ services: { vbaSourceFiles: sourceFiles } });
  await expect(run("vbaExport", { source: "", moduleName: "1st" })).rejects.toThrow(/valid VBA/);
  expect(shell.shownDialogs).toEqual([]);
});

test("what was typed in the macros panel is there when its file opens again", async () => {
  const vba = fake<VbaController>({ inspect: async () => ({ entries: [] }), reset: () => true });
  const { run, store, folder } = testZezavav({ services: { vba } });
  const file = path.join(folder, "Letter.docx");
  writeFileSync(file, JSON.stringify(documentOf("text")));
  const typed = { custom: "Sub Mine()" };
  const { id } = await store.open(file);
  await run("vbaKeepTyped", { id, typed });
  await run("closeDocument", { id });
  const again = { id: (await store.open(file)).id, mode: "custom" as const };
  expect(await run("vbaInspect", again)).toEqual({ entries: [], typed });

  const folderOfTyped = path.join(store.dataDirectory, "macros");
  const [kept] = readdirSync(folderOfTyped);
  writeFileSync(path.join(folderOfTyped, kept!), "damaged");
  expect(await run("vbaInspect", again)).toEqual({ entries: [] });
  await run("vbaKeepTyped", { ...again, typed: null });

  const unsaved = await run("new", { kind: "document" });
  await run("vbaKeepTyped", { id: unsaved.id, typed });
  await run("closeDocument", { id: unsaved.id });
  expect(readdirSync(folderOfTyped)).toEqual([]);
});

test("what was typed for a new file follows it to its place, and to another name", async () => {
  const vba = fake<VbaController>({ inspect: async () => ({ entries: [] }), reset: () => true });
  const { run, store, shell } = testZezavav({ services: { vba } });
  const { id, model } = await run("new", { kind: "document" });
  const typed = { custom: "Sub Mine()" };
  await run("vbaKeepTyped", { id, typed });
  shell.answerDialog("chooseTarget", ({ path: proposed }) => proposed);
  const saved = await run("save", { id, model });
  await run("closeDocument", { id });
  const renamed = path.join(path.dirname(saved!.path), "Letter.docx");
  renameSync(saved!.path, renamed);
  const again = { id: (await store.open(renamed)).id, mode: "custom" as const };
  expect(await run("vbaInspect", again)).toEqual({ entries: [], typed });

  const copy = path.join(path.dirname(renamed), "Copy.docx");
  copyFileSync(renamed, copy); // which is not the file that was renamed
  const other = { ...again, id: (await store.open(copy)).id };
  expect(await run("vbaInspect", other)).toEqual({ entries: [] });
  expect(await run("vbaInspect", again)).toEqual({ entries: [], typed });
  expect(readdirSync(path.join(store.dataDirectory, "macros"))).toHaveLength(1);
});

test("a file is saved also where what was typed for it can't follow", async () => {
  const { run, store, shell } = testZezavav();
  const { id, model } = await run("new", { kind: "document" });
  await run("vbaKeepTyped", { id, typed: { custom: "Sub Mine()" } });
  const target = path.join(store.workspace, "Letter.docx");
  mkdirSync(path.join(store.dataDirectory, "macros", `${sha256(target)}.json`));
  shell.answerDialog("chooseTarget", () => target);
  expect(await run("save", { id, model })).toMatchObject({ path: target, dirty: false });
});

async function projectCopy(
  assertSourceCopyCurrent: VbaController["assertSourceCopyCurrent"] = () => {},
) {
  const model = documentOf("edited");
  const vba = fake<VbaController>({
    prepareSourceCopy: async () => ({ archive: Buffer.from("project"), snapshot: 1, model }),
    assertSourceCopyCurrent,
  });
  const parts = testZezavav({ services: { vba } });
  const file = path.join(parts.folder, "Letter.docx");
  writeFileSync(file, JSON.stringify(documentOf("original")));
  const { id } = await parts.store.open(file);
  vi.spyOn(parts.store, "serialize").mockResolvedValue(Buffer.from(JSON.stringify(model)));
  return { ...parts, file, id, model };
}

test("a copy with edited macros opens beside the original", async () => {
  const { folder, id, model, run, shell } = await projectCopy();
  shell.answerDialog("chooseTarget", ({ path: proposed }) => {
    expect(proposed).toBe(path.join(folder, "Letter - VBA copy.docx"));
    return proposed;
  });
  const copy = await run("vbaProjectSaveCopy", { id, changes: [] });
  expect(copy).toMatchObject({ name: "Letter - VBA copy.docx", model });
});

test.each([
  [
    "over an open file",
    (file: string) => file.replace("Letter", "LETTER"),
    undefined,
    /separate file/,
  ],
  [
    "of a file that changed meanwhile",
    (file: string) => file.replace("Letter", "Copy"),
    () => {
      throw new Error("The file changed.");
    },
    /The file changed/,
  ],
])("no copy is written %s", async (_, target, assertCurrent, sentence) => {
  const { file, id, run, shell } = await projectCopy(assertCurrent);
  const before = readFileSync(file, "utf8");
  shell.answerDialog("chooseTarget", target(file));
  await expect(run("vbaProjectSaveCopy", { id, changes: [] })).rejects.toThrow(sentence);
  expect(readFileSync(file, "utf8")).toBe(before);
});
