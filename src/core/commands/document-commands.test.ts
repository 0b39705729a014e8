import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { receiveShellFile } from "../app/shell-files";
import type { Printing } from "../services/printing";
import { documentOf, fake, testZezavav, text } from "../testing/test-zezavav";

test("a new file gets its name, its extension and its place from the save dialog", async () => {
  const { run, shell, store, window } = testZezavav();
  const { id } = await run("new", { kind: "text" });
  shell.answerDialog("chooseTarget", ({ path: proposed, filters }) => {
    expect(proposed).toBe(path.join(store.workspace, "Documents", "Untitled.txt"));
    expect(filters).toEqual([{ name: "TXT file", extensions: ["txt"] }]);
    return path.join(store.workspace, "Documents", "Letter 1.2");
  });
  const view = await run("save", { id, model: text("Dear Ada") });
  expect(view).toMatchObject({ name: "Letter 1.2.txt", dirty: false });
  expect(readFileSync(view!.path, "utf8")).toBe("Dear Ada");
  expect(window.sent.map(({ name }) => name)).toContain("zezavav:status");
});

test("a copy of a file whose folder was renamed doesn't bring the folder back", async () => {
  const { run, shell, store } = testZezavav();
  const folder = path.join(store.workspace, "Letters");
  mkdirSync(folder);
  writeFileSync(path.join(folder, "Ada.txt"), "old");
  const { id } = (await run("openWorkspace", { path: "Letters/Ada.txt" }))!;
  renameSync(folder, `${folder} 2026`);
  await expect(run("save", { id, model: text("new") })).rejects.toThrow("no longer there");
  shell.answerDialog("chooseTarget", ({ path: proposed }) => proposed);
  const view = await run("save", { id, model: text("new"), saveAs: true });
  expect(view!.path).toBe(path.join(store.workspace, "Documents", "Ada.txt"));
  expect(existsSync(folder)).toBe(false);
});

test("an added extension never replaces a file unasked", async () => {
  const { run, shell, store } = testZezavav();
  const taken = path.join(store.workspace, "Letter.txt");
  writeFileSync(taken, "keep me");
  const { id } = await run("new", { kind: "text" });
  shell.answerDialog("chooseTarget", path.join(store.workspace, "Letter"));
  shell.answerDialog("ask", 1);
  shell.answerDialog("chooseTarget", undefined);
  expect(await run("save", { id, model: text("new") })).toBeNull();
  expect(readFileSync(taken, "utf8")).toBe("keep me");
});

test("a file is saved by one save at a time, and stays open until then", async () => {
  const { run, shell, store } = testZezavav();
  const { id } = await run("new", { kind: "text" });
  let choose: (file: string) => void = () => {};
  shell.answerDialog("chooseTarget", () => new Promise((resolve) => (choose = resolve)));
  const first = run("save", { id, model: text("first") });
  await expect(run("save", { id, model: text("second") })).rejects.toThrow(
    "This file is already being saved. Your latest edits remain open.",
  );
  await expect(run("closeDocument", { id, discardChanges: true })).rejects.toThrow(
    "Wait for this file to finish saving before closing its tab.",
  );
  choose(path.join(store.workspace, "one.txt"));
  expect((await first)?.model).toEqual(text("first"));
});

test("files that were handed over open in their order, and one that is gone says so", async () => {
  const { folder, run, zezavav } = testZezavav();
  const files = ["one.txt", "gone.txt", "two.TXT"].map((name) => path.join(folder, name));
  for (const file of files) writeFileSync(file, path.basename(file));
  for (const file of [...files, "relative.txt", path.join(folder, "tool.exe"), undefined])
    receiveShellFile(zezavav, file);
  rmSync(files[1]);

  expect(await run("nextShellFile", {})).toMatchObject({ session: { name: "one.txt" } });
  expect(await run("nextShellFile", {})).toEqual({
    error: "“gone.txt” is no longer there.",
  });
  expect(await run("nextShellFile", {})).toMatchObject({ session: { name: "two.TXT" } });
  expect(await run("nextShellFile", {})).toBeNull();
});

test("the text of a PDF becomes a new document with a draft", async () => {
  const parts = pdfReader();
  const { file, run, store } = parts;
  const view = await run("open", {});
  expect(view).toMatchObject({ name: "Report.docx", path: "", dirty: true });
  expect(view?.reason).toMatch(/^Imported PDF text copy\./);
  expect(store.copySources(view!.id)).toEqual([file]);
  expect(store.recovery()).toHaveLength(1);
});

test("a PDF that was read while the window closes opens nothing", async () => {
  const { run, store, zezavav } = pdfReader(() => {
    zezavav.closePending = true;
  });
  expect(await run("open", {})).toBeNull();
  expect(store.sessions.size).toBe(0);
});

function pdfReader(onRead = () => {}) {
  const parts = testZezavav({
    services: {
      pdfImport: fake({
        extract: async () => {
          onRead();
          return "The text.";
        },
      }),
      printing: fake<Printing>({ pdfTextModel: (content) => documentOf(String(content)) }),
      documentTools: fake({ documentLayout: () => ({}) }),
    },
  });
  const file = path.join(parts.folder, "Report.pdf");
  writeFileSync(file, "%PDF");
  parts.shell.answerDialog("chooseFiles", [file]);
  return { ...parts, file };
}

test("a workspace path can't leave the workspace", async () => {
  const { folder, run } = testZezavav();
  writeFileSync(path.join(folder, "outside.txt"), "secret");
  await expect(run("openWorkspace", { path: "../outside.txt" })).rejects.toThrow(/Unsafe/);
});

test("closing a tab ends its macros, and its draft is kept only when asked", async () => {
  const reset = vi.fn();
  const { run, store } = testZezavav({ services: { vba: fake({ reset }) } });
  const { id } = await run("new", { kind: "text" });
  await run("draft", { id, model: text("words") });
  await expect(run("closeDocument", { id })).rejects.toThrow(/Save this document/);
  expect(reset).not.toHaveBeenCalled();
  await run("closeDocument", { id, keepRecovery: true });
  expect(reset).toHaveBeenCalledWith(id);
  expect((await run("state", {})).recovery).toHaveLength(1);

  await run("recover", { id });
  await run("closeDocument", { id, discardChanges: true });
  expect(existsSync(path.join(store.recoveryDirectory, `${id}.json`))).toBe(false);
});
