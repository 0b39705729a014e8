import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { fake, testZezavav, text } from "../testing/test-zezavav";
import { confirmWindowClose } from "./close-window";
import { receiveFlushed } from "./flush";
import { quit } from "./quit";
import { receiveShellFile } from "./shell-files";
import { followWindow } from "./window-life";

const save = 0;
const discard = 1;
const keepDraft = 2;
const cancel = 3;

/** Three changed files, and a page that answers the flush as it is told. */
async function changedFiles(flushed: object | null = { ok: true }) {
  const parts = testZezavav();
  const { folder, shell, store, window, zezavav } = parts;
  const files: { id: string; content(): string }[] = [];
  for (const name of ["one.txt", "two.txt", "three.txt"]) {
    const file = path.join(folder, name);
    writeFileSync(file, "old");
    const { id } = await store.open(file);
    store.draft(id, text("new"));
    files.push({ id, content: () => readFileSync(file, "utf8") });
  }
  vi.spyOn(window, "send").mockImplementation((name, id) => {
    const sender = { window, address: window.address, isTopFrame: true };
    if (name === "zezavav:flush" && flushed)
      queueMicrotask(() => receiveFlushed(zezavav, { id, ...flushed }, sender));
    return true;
  });
  const answer = (...answers: number[]) => {
    for (const index of answers) shell.answerDialog("ask", index);
  };
  const drafts = () =>
    readdirSync(store.recoveryDirectory).filter((name) => name.endsWith(".json")).length;
  return { ...parts, answer, drafts, files };
}

test("every answer does what it says, and then the application ends", async () => {
  const { answer, drafts, files, shell, store, zezavav } = await changedFiles();
  answer(save, discard, keepDraft);
  await confirmWindowClose(zezavav);
  expect(files.map((file) => file.content())).toEqual(["new", "old", "old"]);
  expect(store.recovery().map((draft) => draft.id)).toEqual([files[2].id]);
  expect(drafts()).toBe(1);
  expect(shell.hasQuit).toBe(true);
});

test("the window is told which file each question is about", async () => {
  const { files, shell, window, zezavav } = await changedFiles();
  const shown: unknown[] = [];
  for (const _ of files)
    shell.answerDialog("ask", () => {
      shown.push(vi.mocked(window.send).mock.lastCall);
      return discard;
    });
  await confirmWindowClose(zezavav);
  expect(shown).toEqual(files.map(({ id }) => ["zezavav:asked-about", id]));
});

test("a log-out while the application ends brings no discarded words back", async () => {
  const { answer, drafts, shell, zezavav } = await changedFiles();
  followWindow(zezavav);
  answer(discard, discard, discard);
  await confirmWindowClose(zezavav);
  shell.requestEnd();
  expect(drafts()).toBe(0);
});

test("two signals and a window that is gone make one end", async () => {
  const { shell, window, zezavav } = testZezavav();
  const close = vi.fn(() => window.close());
  Object.assign(zezavav.services, { organizer: fake({ close }) });
  followWindow(zezavav);
  vi.spyOn(window, "send").mockReturnValue(false);
  shell.requestEnd();
  shell.requestEnd();
  await vi.waitFor(() => expect(shell.hasQuit).toBe(true));
  expect(close).toHaveBeenCalledOnce();
});

test("an end before the window has its page waits for no edits", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { shell, window, zezavav } = testZezavav();
  followWindow(zezavav);
  vi.spyOn(window, "send").mockReturnValue(false);
  shell.requestEnd();
  await vi.waitFor(() => expect(shell.hasQuit).toBe(true));
});

test("a draft that could not be written is written before the window closes on it", async () => {
  const { answer, drafts, files, store, zezavav } = await changedFiles();
  for (const name of readdirSync(store.recoveryDirectory))
    if (name.endsWith(".json")) rmSync(path.join(store.recoveryDirectory, name));
  answer(keepDraft, keepDraft, keepDraft);
  await confirmWindowClose(zezavav);
  expect(drafts()).toBe(files.length);
});

test("a cancel halfway keeps every file open and every draft", async () => {
  const { answer, drafts, files, shell, window, zezavav } = await changedFiles();
  answer(discard, cancel);
  await confirmWindowClose(zezavav);
  expect(drafts()).toBe(files.length);
  expect(shell.hasQuit).toBe(false);
  expect(window.ignoresInput).toBe(false);
});

test("two wishes to close ask once", async () => {
  const { answer, shell, zezavav } = await changedFiles();
  answer(cancel);
  await Promise.all([confirmWindowClose(zezavav), confirmWindowClose(zezavav)]);
  expect(shell.shownDialogs).toHaveLength(1);
});

test.each([
  [
    "the page can't hand over an edit",
    { ok: false, error: "Finish the cell." },
    "Finish the cell.",
  ],
  ["the page doesn't answer", null, /has not confirmed its latest changes/],
])("the window stays open when %s", async (_, flushed, message) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    const { drafts, files, shell, zezavav } = await changedFiles(flushed);
    shell.answerDialog("showError", undefined);
    const closed = confirmWindowClose(zezavav);
    await vi.advanceTimersByTimeAsync(8_000);
    await closed;
    expect(shell.shownDialogs[0].options).toMatchObject({
      title: "Your work is still open",
      message: expect.stringMatching(message),
    });
    expect(shell.hasQuit).toBe(false);
    expect(drafts()).toBe(files.length);
  } finally {
    vi.useRealTimers();
  }
});

test("a dialog that could not be shown is no answer", async () => {
  const { drafts, files, shell, zezavav } = await changedFiles();
  shell.answerDialog("ask", new Error("No dialog program."));
  shell.answerDialog("showError", new Error("No dialog program."));
  vi.spyOn(console, "error").mockImplementation(() => {});
  await confirmWindowClose(zezavav);
  expect(shell.hasQuit).toBe(false);
  expect(drafts()).toBe(files.length);
});

test("a question that ends with the application brings no other dialog", async () => {
  const { drafts, files, shell, zezavav } = await changedFiles();
  shell.answerDialog("ask", async () => {
    await quit(zezavav);
    throw new Error("The dialog was taken away.");
  });
  await confirmWindowClose(zezavav);
  expect(shell.shownDialogs).toHaveLength(1);
  expect(drafts()).toBe(files.length);
});

test("a question that goes with the failed page brings no other dialog", async () => {
  const { drafts, files, shell, window, zezavav } = await changedFiles();
  followWindow(zezavav);
  shell.answerDialog("ask", () => {
    window.crash();
    return new Promise(() => {});
  });
  await confirmWindowClose(zezavav);
  expect(shell.shownDialogs).toHaveLength(1);
  expect([shell.hasQuit, drafts()]).toEqual([false, files.length]);
});

test("a file that is opened while the window closes doesn't close with it", async () => {
  const { answer, drafts, files, run, shell, zezavav } = await changedFiles();
  const open = () => receiveShellFile(zezavav, "/letter.txt");
  const opened = () => run("nextShellFile", {});
  shell.answerDialog("ask", async () => {
    open();
    expect(await opened()).toBeNull(); // it waits for the decision
    return discard;
  });
  answer(discard, discard);
  await confirmWindowClose(zezavav);
  expect([shell.hasQuit, drafts()]).toEqual([false, files.length]);
  expect(await opened()).toEqual({ error: "“letter.txt” is no longer there." });

  answer(discard, discard, discard);
  await confirmWindowClose(zezavav);
  expect(shell.hasQuit).toBe(true);
});

test("a file that can't be saved keeps the window open", async () => {
  const { answer, files, folder, shell, zezavav } = await changedFiles();
  writeFileSync(path.join(folder, "one.txt"), "someone else's");
  answer(save);
  shell.answerDialog("showError", undefined);
  await confirmWindowClose(zezavav);
  expect(files[0].content()).toBe("someone else's");
  expect(shell.hasQuit).toBe(false);
});

test("a service that fails to close stops neither the others nor the end", async () => {
  const { answer, shell, zezavav } = await changedFiles();
  const close = vi.fn();
  Object.assign(zezavav.services, {
    organizer: fake({ close: () => Promise.reject(new Error("The disk is gone.")) }),
    connection: fake({ close }),
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  answer(keepDraft, keepDraft, keepDraft);
  await confirmWindowClose(zezavav);
  expect(close).toHaveBeenCalled();
  expect(shell.hasQuit).toBe(true);
});

test("a late draft brings no discarded text back", async () => {
  const { answer, drafts, files, run, zezavav } = await changedFiles();
  answer(discard, discard, discard);
  const closed = confirmWindowClose(zezavav);
  await closed;
  await expect(run("draft", { id: files[0].id, model: text("back") })).rejects.toThrow();
  expect(drafts()).toBe(0);
});
