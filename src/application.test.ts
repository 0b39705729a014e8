import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { startZezavavApp } from "./application";
import type { Handover } from "./core/app/zezavav";
import type { ZezavavReply } from "./core/bridge/envelope";
import { scratchFolder } from "./core/files/testing/scratch-folder";
import { text } from "./core/testing/test-zezavav";
import { fakeShell } from "./shell/testing/fake-shell";

function start() {
  const folder = scratchFolder();
  const note = path.join(folder, "note.txt");
  writeFileSync(note, "words");
  const shell = fakeShell<Handover>(folder);
  shell.openWindow({ title: "", width: 1380, height: 920, colour: "#edf1f6" });
  const [window] = shell.windows;
  const ask = async (command: string, payload: object = {}) => {
    const reply = (await shell.request("zezavav:request", { command, payload })) as ZezavavReply;
    if (!reply.ok) throw new Error(JSON.stringify(reply));
    return reply.value as never;
  };
  /** The page hands over its latest edits as soon as it is asked. */
  const answerFlush = () =>
    vi.spyOn(window, "send").mockImplementation((name, id) => {
      if (name === "zezavav:flush")
        queueMicrotask(() => shell.message("zezavav:flushed", { id, ok: true }));
      return true;
    });
  const started = () =>
    startZezavavApp(shell, window, {
      programs: folder,
      pages: path.join(folder, "pages"),
      workspace: path.join(folder, "Tamwick"),
      file: note,
    });
  return { answerFlush, ask, folder, note, shell, started, window };
}

test("the page takes the file of this start and of the next one", async () => {
  const { ask, note, shell, started, window } = start();
  await started();
  expect(await ask("nextShellFile")).toMatchObject({ session: { path: note } });
  shell.startAgain(null as never); // by a program that isn't ours
  shell.startAgain({ file: note });
  expect(window.isFocused).toBe(true);
  expect(window.sent.at(-1)).toMatchObject({ name: "zezavav:shell-open" });
  expect(await ask("nextShellFile")).toMatchObject({ session: { path: note } });
});

test("the workspace may be a link to a folder elsewhere", async () => {
  const { ask, folder, started } = start();
  mkdirSync(path.join(folder, "elsewhere"));
  symlinkSync("elsewhere", path.join(folder, "Tamwick"));
  await started();
  writeFileSync(path.join(folder, "elsewhere/Documents/letter.txt"), "Dear");
  expect(await ask("openWorkspace", { path: "Documents/letter.txt" })).toMatchObject({
    model: { text: "Dear" },
  });
  const settings = { selections: [{ path: "", mode: "off" }] };
  expect(await ask("connectionSave", settings)).toMatchObject(settings);
});

test("a start that fails says why and ends", async () => {
  const { shell, started, window } = start();
  vi.spyOn(window, "load").mockRejectedValue(new Error("The page is gone."));
  shell.answerDialog("showError", undefined);
  await started();
  process.exitCode = undefined;
  expect(shell.shownDialogs[0].options).toMatchObject({
    title: "Tamwick Zezavav could not start",
    message: "The page is gone.",
  });
  expect(shell.hasQuit).toBe(true);
});

test("a start without a place for the user's files names it", async () => {
  const { folder, shell, started } = start();
  const workspace = path.join(folder, "Tamwick");
  writeFileSync(workspace, "a file in its place");
  shell.answerDialog("showError", undefined);
  await started();
  process.exitCode = undefined;
  const { message } = shell.shownDialogs[0].options as { message: string };
  expect(message).toContain(`Your files are kept in “${workspace}”.`);
  expect(message).not.toContain("ENOTDIR");
});

test("a page that fails comes back and offers its drafts", async () => {
  const { ask, shell, started, window } = start();
  await started();
  const { id } = await ask("new", { kind: "text" });
  await ask("draft", { id, model: text("typed") });
  const load = vi.spyOn(window, "load");
  window.crash();
  await expect.poll(() => load.mock.calls).not.toEqual([]);
  expect(await ask("state")).toMatchObject({ recovery: [{ id }] });
  expect(await ask("recover", { id })).toMatchObject({ model: text("typed") });
  expect(shell.hasQuit).toBe(false);
});

test("a dialog goes with the page that asked for it", async () => {
  const { ask, shell, started, window } = start();
  await started();
  shell.answerDialog("chooseFiles", () => new Promise(() => {}));
  const opening = ask("open", { kind: "document" });
  window.crash();
  await expect(opening).rejects.toThrow("It was closed.");
});

test("log-out asks nothing and keeps the latest edits", async () => {
  const { answerFlush, ask, shell, started } = start();
  await started();
  const { id } = await ask("new", { kind: "text" });
  await ask("draft", { id, model: text("typed") });
  const send = answerFlush();
  const endHandovers = vi.spyOn(shell, "endHandovers");
  shell.requestEnd();
  expect(endHandovers).toHaveBeenCalled(); // whoever starts it again now gets a new window
  await expect.poll(() => shell.hasQuit).toBe(true);
  expect(send).toHaveBeenCalledWith("zezavav:flush", expect.any(String));
  expect(shell.shownDialogs).toEqual([]);
});
