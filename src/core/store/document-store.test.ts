import {
  appendFileSync,
  chmodSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import type { DocumentModel } from "../model/document-model";
import { fakeModel, fakePackage, textOf, unpacked, type FakePackage } from "./testing/fake-formats";
import { openedStore } from "./testing/opened-store";

const text = (text: string): DocumentModel => ({ kind: "text", text });
const mebibyte = 1024 * 1024;

test("a new text file is empty, clean and has no place yet", () => {
  const { store } = openedStore();
  const view = store.create("text");
  expect(view).toMatchObject({ name: "Untitled.txt", path: "", extension: ".txt", dirty: false });
  expect(view).toMatchObject({ model: text(""), editable: true, reason: "", imported: false });
  expect(() => store.create("chart" as "text")).toThrow("Unsupported document type.");
});

test.each([
  ["windows.txt", "\uFEFFone\r\ntwo\r\n", "one\r\ntwo\r\n"],
  ["letters.txt", "שלום 😀 e\u0301", "שלום 😀 e\u0301"],
  ["SHOUT.TXT", "loud", "loud"],
])("%s opens as it was written", async (name, content, expected) => {
  const { store, file } = openedStore();
  const view = await store.open(file(name, content));
  expect(view).toMatchObject({ name, model: text(expected), editable: true, dirty: false });
});

test.each([
  ["Latin-1", Buffer.from([0x66, 0xfc, 0x72]), "This text file is not UTF-8."],
  ["a NUL", "one\0two", "Use UTF-8 text up to 4 MiB."],
  ["over 4 MiB", "x".repeat(4 * mebibyte + 1), "Use UTF-8 text up to 4 MiB."],
  ["over 10 MiB", "x".repeat(10 * mebibyte + 1), "up to 10 MiB."],
  [
    "line breaks that double in JSON",
    "\n".repeat(4 * mebibyte),
    "exceeds the preview editing limit.",
  ],
])("a text file with %s is refused", async (_, content, sentence) => {
  const { store, file } = openedStore();
  await expect(store.open(file("a.txt", content))).rejects.toThrow(sentence);
  expect(store.sessions.size).toBe(0);
});

test("a workbook of another format that is too large is refused in the same words", async () => {
  const { store, file } = openedStore();
  const large = file("a.ods", "x".repeat(10 * mebibyte + 1));
  await expect(store.open(large)).rejects.toThrow("up to 10 MiB.");
});

test("what is no file of its own is refused", async () => {
  const { store, file, folder } = openedStore();
  const link = path.join(folder, "link.txt");
  symlinkSync(file("a.txt", "a"), link);
  await expect(store.open(link)).rejects.toThrow("Choose a regular supported document");
  await expect(store.open(folder)).rejects.toThrow("Choose a regular supported document");
  await expect(store.open(path.join(folder, "none.txt"))).rejects.toThrow("ENOENT");
  await expect(store.open(file("a.exe", ""))).rejects.toThrow(
    "Choose a supported document, spreadsheet,",
  );
});

const foreign: FakePackage = { kind: "document", text: "Dear", extras: "charts" };
const macros = { ...foreign, macros: "Sub" };
const macroNotice = "Macros are preserved. Supported macros run only when selected.";

test.each([
  // Edited where they are
  ["a.docx", fakePackage(foreign), {}, "a.docx", true, "", ".docx"],
  ["a.docm", fakePackage(macros), {}, "a.docm", true, macroNotice, ".docm"],
  [
    "a.xlsm",
    fakePackage({ ...macros, kind: "workbook", readOnly: true }),
    {},
    "a.xlsm",
    true,
    "Too special. VBA code is preserved in the unchanged source file.",
    ".xlsm",
  ],
  // Copies
  ["a.dotm", fakePackage({ ...macros, template: true }), {}, "a.docm", false, macroNotice, ".docm"],
  [
    "a.xltx",
    fakePackage({ kind: "workbook", text: "", template: true }),
    {},
    "a.xlsx",
    false,
    "",
    ".xlsx",
  ],
  [
    "a.docx",
    fakePackage({ ...foreign, strict: true }),
    {},
    "a.docx",
    false,
    "Converted Strict Open XML copy. Saves use standard Open XML. The original file is unchanged.",
    ".docx",
  ],
  ["a.dot", "text", {}, "a.docx", false, "Converted from doc.", ".docx"],
  ["a.csv", "1,2", {}, "a.xlsx", false, "", ".xlsx"],
  ["a.TXT", "1\t2", { textAsWorkbook: true }, "a.xlsx", false, "", ".xlsx"],
  ["a.htm", "text", {}, "a.docx", false, "Converted from htm.", ".docx"],
  [
    "a.htm",
    "text",
    { preferredKind: "workbook" },
    "a.xlsx",
    false,
    "Converted from html.",
    ".xlsx",
  ],
  ["a.xml", "a word file", {}, "a.docx", false, "Converted from xml.", ".docx"],
  ["a.xml", "a sheet", {}, "a.xlsx", false, "Converted from xml.", ".xlsx"],
  ["a.xls", "text", {}, "a.xlsx", false, "Converted from xls.", ".xlsx"],
])("%s %# opens as %4$s", async (name, content, options, shown, keepsPlace, reason, extension) => {
  const { store, file } = openedStore();
  const source = file(name, content);
  const view = await store.open(source, options);
  expect(view).toMatchObject({ name: shown, reason, extension, path: keepsPlace ? source : "" });
  expect(store.session(view.id).sourcePath).toBe(keepsPlace ? undefined : source);
});

test("a write-protected file is not replaced", async () => {
  const { folder, store, file } = openedStore();
  const target = file("a.txt", "old");
  chmodSync(target, 0o444);
  const { id } = await store.open(target);
  const refusal = "This file is write-protected.";
  await expect(store.save(id, text("new"))).rejects.toThrow(refusal);
  expect(() => store.commitCopy(target, Buffer.from("new"))).toThrow(refusal);
  expect(readFileSync(target, "utf8")).toBe("old");
  await store.save(id, text("new"), path.join(folder, "b.txt"));
});

test("a ready model opens as a clean copy with a usable name", () => {
  const { store } = openedStore();
  const view = store.createFromModel(text("a"), `R&D: <new>\n${"n".repeat(150)}`, {
    sourcePath: "/original.pdf",
    copySources: ["/other.txt", "/original.pdf"],
  });
  expect(view).toMatchObject({ name: `R&D new${"n".repeat(93)}.txt`, dirty: false });
  expect(store.copySources(view.id)).toEqual(["/original.pdf", "/other.txt"]);
  expect(store.createFromModel(text(""), "???").name).toBe("Untitled.txt");

  const copySources = Array.from({ length: 7 }, (_, index) => `/source-${index}`);
  expect(() => store.createFromModel(text(""), "a", { copySources, sourcePath: "/a" })).toThrow(
    "This copy has too many source files.",
  );
});

test("an edit must fit its file", async () => {
  const { store, file } = openedStore();
  const { id } = await store.open(
    file("a.xlsx", fakePackage({ ...foreign, kind: "workbook", text: "locked" })),
  );
  const readOnly = await store.open(file("b.docx", fakePackage({ ...foreign, readOnly: true })));
  expect(() => store.draft(id, text(""))).toThrow("Document type changed.");
  expect(() => store.draft(id, fakeModel("workbook", "wrong"))).toThrow("This text is wrong.");
  expect(() => store.draft(id, fakeModel("workbook", "free"))).toThrow("This text is locked.");
  expect(() => store.draft(id, text("\ud83d"))).toThrow("invalid Unicode sequence");
  expect(() => store.draft(readOnly.id, readOnly.model)).toThrow(
    "This imported file is read-only.",
  );
  expect(store.recovery()).toEqual([]);
});

test("a changed file closes only with a word about its draft", () => {
  const { store } = openedStore();
  const [kept, dropped] = [store.create("text"), store.create("text")];
  for (const { id } of [kept, dropped]) {
    store.draft(id, text("typed"));
    expect(() => store.close(id)).toThrow("Save this document or keep its recovery draft");
  }
  store.close(kept.id, { discard: true });
  store.close(dropped.id, { discardChanges: true });
  expect(store.recovery().map(({ id }) => id)).toEqual([kept.id]);
  expect(() => store.draft(dropped.id, text("late"))).toThrow("This document is no longer open.");
});

test("a save changes what was typed and nothing else", async () => {
  const { store, file } = openedStore();
  const target = file("a.txt", "one\r\ntwo 😀\r\n");
  const { id } = await store.open(target);
  const model = text("one\r\ntoo 😀\r\n");
  store.draft(id, model);
  const view = await store.save(id, model);
  expect(readFileSync(target, "utf8")).toBe("one\r\ntoo 😀\r\n");
  expect(view).toMatchObject({ dirty: false, path: target, name: "a.txt" });
  // The page knows by this that it need not take the text again.
  expect(view.model).toBe(model);
  expect(store.recovery()).toEqual([]);

  const copy = file("copy.txt", "somebody else’s");
  await expect(store.save(id, model, copy)).rejects.toMatchObject({ code: "EXTERNAL_CHANGE" });
  expect(await store.save(id, model, copy, { allowReplace: true })).toMatchObject({ path: copy });
  expect(store.versions(id)).toMatchObject([{ bytes: Buffer.byteLength("somebody else’s") }]);
  await expect(store.save(id, model, `${copy}.docx`)).rejects.toThrow(
    "Use .txt for this document.",
  );
  await expect(store.save(store.create("text").id, model)).rejects.toThrow(
    "Choose a save location.",
  );
});

test("a file that changes while it opens is open as it is by then, and one that is gone isn’t", async () => {
  const { store, file } = openedStore();
  const target = file("a.docx", fakePackage(foreign));
  const opening = store.open(target);
  file("a.docx", fakePackage({ ...foreign, text: "newer" }));
  const { id, model } = await opening;
  expect(textOf(model)).toBe("newer");
  await store.save(id, model);

  const late = store.open(target);
  rmSync(target);
  await expect(late).rejects.toMatchObject({ code: "ENOENT" });
  expect([...store.sessions.keys()]).toEqual([id]);
});

test("another program’s change is not overwritten, and a removed file comes back", async () => {
  const { store, file } = openedStore();
  const target = file("a.txt", "old");
  const { id } = await store.open(target);
  appendFileSync(target, " and more");
  await expect(store.save(id, text("new"))).rejects.toMatchObject({ code: "EXTERNAL_CHANGE" });
  expect(readFileSync(target, "utf8")).toBe("old and more");
  appendFileSync(target, "x".repeat(10 * mebibyte));
  await expect(store.save(id, text("new"))).rejects.toMatchObject({ code: "EXTERNAL_CHANGE" });

  rmSync(target);
  await store.save(id, text("new"));
  expect(readFileSync(target, "utf8")).toBe("new");
});

test("what is typed during a save stays a change", async () => {
  const { store, file, restart } = openedStore();
  const target = file("a.txt", "old");
  const { id } = await store.open(target);
  const saving = store.save(id, text("saved"));
  store.draft(id, text("saved, and typed on"));
  expect(await saving).toMatchObject({ dirty: true, model: text("saved, and typed on") });
  expect(readFileSync(target, "utf8")).toBe("saved");

  const later = restart();
  expect(later.recover(id).model).toEqual(text("saved, and typed on"));
  await later.save(id, text("all"));
  expect(readFileSync(target, "utf8")).toBe("all");
});

test("a foreign package keeps what only its own program understands", async () => {
  const { store, file } = openedStore();
  const bytes = fakePackage(foreign);
  const target = file("a.docx", bytes);
  const { id, model } = await store.open(target);
  await store.save(id, model);
  expect(readFileSync(target)).toEqual(bytes);
  await store.save(id, fakeModel("document", "Dear all"));
  expect(unpacked(readFileSync(target))).toEqual({ ...foreign, text: "Dear all" });
});

test("a document’s saves build on each other, a workbook’s on the opened file", async () => {
  const { store, file } = openedStore();
  for (const [kind, extension, source] of [
    ["document", "docm", "second"],
    ["workbook", "xlsm", "first"],
  ] as const) {
    const target = file(`a.${extension}`, fakePackage({ ...macros, kind, text: "first" }));
    const { id } = await store.open(target);
    await store.save(id, fakeModel(kind, "second"));
    expect(unpacked(readFileSync(target))).toEqual({ ...macros, kind, text: "second" });
    const { source: kept, macros: held } = store.session(id);
    expect(unpacked(kept!.archive)).toEqual({ ...foreign, kind, text: source });
    expect(textOf(kept!.model)).toBe(source);
    expect(unpacked(held!.archive).text).toBe("second");
  }
});

test("an edited macro package fits only a file with macros", async () => {
  const { store, file } = openedStore();
  const { id, model } = await store.open(file("a.docm", fakePackage(macros)));
  const macroArchive = fakePackage({ ...macros, macros: "Function" });
  const bytes = await store.serialize(id, model, { macroArchive, macroTemplate: true });
  expect(unpacked(bytes)).toEqual({ ...foreign, macros: "Function", template: true });
  const plain = await store.open(file("a.docx", fakePackage(foreign)));
  await expect(store.serialize(plain.id, model, { macroArchive })).rejects.toThrow(
    "Invalid edited macro archive.",
  );
});

test("no copy overwrites its original", async () => {
  const { store, file, folder } = openedStore();
  const original = file("a.docx", fakePackage({ ...foreign, strict: true }));
  const { id, model } = await store.open(original);
  const link = path.join(folder, "link.docx");
  symlinkSync(original, link);
  for (const target of [original, link])
    await expect(store.save(id, model, target, { allowReplace: true })).rejects.toThrow(
      "Choose a separate copy to keep the original file unchanged.",
    );
});

test("a copy replaces only what its caller has seen", () => {
  const { store, folder } = openedStore();
  const target = path.join(folder, "new", "tasks.json");
  const write = (content: string, options = {}) =>
    store.commitCopy(target, Buffer.from(content), options);
  expect(write("first", { expectedHash: null })).toEqual({ path: target });
  expect(() => write("again", { expectedHash: null })).toThrow("The file changed while saving.");
  write("second");
  expect(readFileSync(target, "utf8")).toBe("second");
  writeFileSync(target, "larger");
  expect(() => write("third", { maxPreviousBytes: 5 })).toThrow("within the supported size limit.");
});
