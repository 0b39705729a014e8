import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DocumentView } from "../../../core/model/document-session";
import { fakeTamwick, type FakeTamwick } from "../../testing/fake-tamwick";
import { AppWindow } from "./app-window";
import { visibleFile } from "./visible-file";

let tamwick: FakeTamwick;
let app: AppWindow;

beforeEach(async () => {
  vi.useFakeTimers();
  tamwick = fakeTamwick();
  app = new AppWindow(tamwick);
  await app.start();
});

afterEach(() => {
  app.stop();
  vi.useRealTimers();
});

async function newText(text?: string): Promise<string> {
  await app.createFile("text");
  const id = app.state.active!;
  if (text !== undefined) type(id, text);
  return id;
}

const type = (id: string, text: string) => app.files.change(id, { kind: "text", text });

const sent = (command: string) =>
  tamwick.requests.filter((request) => request.command === command).map(({ payload }) => payload);

const drafts = () => sent("draft").map(({ model }) => (model as { text: string }).text);

/** The next save begins, `meanwhile` happens, and the save goes on. */
async function duringSave(work: () => Promise<unknown>, meanwhile: () => void) {
  let goOn = () => {};
  const waits = new Promise<void>((done) => (goOn = done));
  tamwick.answer({
    save: async ({ id, model }) => {
      await waits;
      const saved = { ...tamwick.files.get(id)!, model, path: "/Untitled.txt", dirty: false };
      tamwick.files.set(id, saved);
      return saved;
    },
  });
  const done = work();
  await vi.advanceTimersByTimeAsync(0);
  meanwhile();
  goOn();
  await done;
}

const refuse = (sentence: string) => () => Promise.reject(new Error(sentence));

test("a name that turns its letters around shows what kind of file it is", async () => {
  const id = await newText();
  app.files.store({ ...app.files.get(id)!, name: "holiday\u202egnp.txt" });
  expect(app.state.files[0]!.name).toBe("holidaygnp.txt");
  app.report("“holiday\u202egnp.txt” is open.");
  expect(app.state.notice).toBe("“holidaygnp.txt” is open.");
});

test("a pause in typing brings one draft", async () => {
  const id = await newText();
  type(id, "a");
  await vi.advanceTimersByTimeAsync(300);
  type(id, "ab");
  await vi.advanceTimersByTimeAsync(449);
  expect(drafts()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(drafts()).toEqual(["ab"]);
});

test("steady typing is in a draft within five seconds", async () => {
  const id = await newText();
  for (let key = 1; key <= 60; key += 1) {
    type(id, "x".repeat(key));
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(drafts()).toEqual(["x".repeat(50)]);
});

test("what is typed while a save runs stays, unsaved, and gets a draft", async () => {
  const id = await newText("first");
  await duringSave(
    () => app.save(),
    () => type(id, "second"),
  );
  expect(app.files.get(id)).toMatchObject({
    model: { text: "second" },
    dirty: true,
    path: "/Untitled.txt",
  });
  expect(drafts().at(-1)).toBe("second");
});

test("a save leaves the editor's own model in place", async () => {
  const id = await newText("first");
  const model = app.files.get(id)!.model;
  tamwick.answer({
    save: async ({ id }) => structuredClone({ ...tamwick.files.get(id)!, dirty: false }),
  });
  await app.save();
  expect(app.files.get(id)!.dirty).toBe(false);
  expect(app.files.get(id)!.model).toBe(model);
});

test("a failed save says why and keeps the changes", async () => {
  const id = await newText("mine");
  tamwick.answer({ save: refuse("This file changed outside Tamwick.") });
  await app.save();
  expect(app.state.notice).toBe("This file changed outside Tamwick.");
  expect(app.files.get(id)).toMatchObject({ dirty: true, model: { text: "mine" } });
});

test("an action is at work until its answer comes, and only good news looks like it", async () => {
  await newText("a");
  const running: number[] = [];
  tamwick.answer({
    print: () => {
      running.push(app.state.running);
      return { path: "/a.pdf", bytes: 1, sha256: "" };
    },
  });
  await app.print("pdf");
  running.push(app.state.running);
  expect(running).toEqual([1, 0]);
  expect(app.state).toMatchObject({ notice: "PDF saved: /a.pdf", noticeIsNews: true });
  tamwick.answer({ print: refuse("The disk is full.") });
  await app.print("pdf");
  app.chooseSection("mail");
  const { notice, noticeIsNews } = app.state;
  expect([notice, noticeIsNews, app.state.running]).toEqual(["The disk is full.", false, 0]);
});

test("a file whose draft is refused can still be closed without saving", async () => {
  const id = await newText("too long");
  tamwick.answer({ draft: refuse("Use UTF-8 text up to 4 MiB.") });
  await app.close(id);
  expect(app.state.closing).toEqual({ id, problem: "Use UTF-8 text up to 4 MiB." });

  await app.close(id, "keepDraft");
  expect(app.state.notice).toBe("Use UTF-8 text up to 4 MiB.");
  expect(app.files.get(id)).toBeDefined();

  await app.close(id, "discard");
  expect(app.state).toMatchObject({ closing: null, files: [], active: null, notice: "" });
  expect(sent("closeDocument")).toEqual([{ id, keepRecovery: false, discardChanges: true }]);
});

test("a file that closes slowly takes no more words, and comes back when it can't close", async () => {
  const id = await newText();
  let refuseClose = () => {};
  const failure = new Error("The disk is full.");
  tamwick.answer({
    closeDocument: () => new Promise((_, no) => (refuseClose = () => no(failure))),
  });
  const closing = Promise.all([app.close(id), app.close(id)]);
  await vi.advanceTimersByTimeAsync(0);
  expect(visibleFile(app.state)).toBeUndefined();
  refuseClose();
  await closing;
  expect(app.state.notice).toBe("The disk is full.");
  app.chooseFile(id);
  expect(visibleFile(app.state)).toMatchObject({ id });
  expect(sent("closeDocument")).toHaveLength(1);
});

test("a late answer closes no other dialog", async () => {
  const asking = await newText("unsaved");
  const id = await newText("a template");
  let answer = () => {};
  const late = () => new Promise<never>((done) => (answer = () => done(true as never)));
  tamwick.answer({ closeDocument: late, saveTemplate: late });

  const saving = app.saveAsTemplate("Letter", "gallery");
  await vi.advanceTimersByTimeAsync(0);
  app.setDialog("connection");
  answer();
  await saving;
  expect(app.state.dialog).toBe("connection");

  const closing = app.close(id, "discard");
  await vi.advanceTimersByTimeAsync(0);
  await app.close(asking);
  answer();
  await closing;
  expect(app.state.closing).toMatchObject({ id: asking });
});

test("a file with input that is refused can still be closed without saving", async () => {
  const id = await newText("saved");
  await app.save();
  app.files.registerFlush(id, refuse("A1: Choose a value from the allowed list."));
  await app.close(id);
  expect(app.state.closing).toEqual({ id, problem: "A1: Choose a value from the allowed list." });
  await app.close(id, "discard");
  expect(app.state.files).toEqual([]);
});

test("a discarded text waits for its last draft, or that would bring it back", async () => {
  const id = await newText("a secret");
  let answer = () => {};
  tamwick.answer({ draft: () => new Promise((done) => (answer = () => done({ dirty: true }))) });
  await vi.advanceTimersByTimeAsync(450);
  const closed = app.close(id, "discard");
  await vi.advanceTimersByTimeAsync(0);
  expect(sent("closeDocument")).toEqual([]);
  answer();
  await closed;
  expect(sent("closeDocument")).toHaveLength(1);
});

test("“Save file” saves, closes and asks again for what came meanwhile", async () => {
  const id = await newText("one");
  await app.close(id);
  await duringSave(
    () => app.saveAndClose(id),
    () => type(id, "two"),
  );
  expect(app.state.closing).toEqual({ id, problem: "" });
  expect(app.files.get(id)!.model).toEqual({ kind: "text", text: "two" });

  await app.saveAndClose(id);
  expect(app.state).toMatchObject({ closing: null, files: [] });
});

test("“Save file” shows the file that it saves, also where the user cancels", async () => {
  const behind = await newText("behind");
  const front = await newText("in front");
  await app.close(behind);
  tamwick.answer({ save: () => Promise.resolve(null) });
  await app.saveAndClose(behind);
  expect(app.state).toMatchObject({ active: behind, files: [{ id: behind }, { id: front }] });
});

test("before the window closes, one refused draft holds up no other and shows its file", async () => {
  const good = await newText("good");
  const bad = await newText("bad");
  const last = await newText("last");
  tamwick.answer({
    draft: async ({ id }) => {
      if (id === bad) throw new Error("The disk is full.");
      return { dirty: true };
    },
  });
  await expect(tamwick.flush()).rejects.toThrow("The disk is full.");
  expect(sent("draft").map(({ id }) => id)).toEqual([good, bad, last]);
  expect(app.state.active).toBe(bad);
});

test("while the window closes, the file that is asked about is in front", async () => {
  const one = await newText("one");
  await newText("two, of the same name");
  app.chooseSection("files");
  await tamwick.flush();
  tamwick.askAbout(one);
  expect(app.state).toMatchObject({ section: "documents", active: one });
});

test("a file that was saved while the window closed is saved when the window stays open", async () => {
  const saved = await newText("saved on the way out");
  const waiting = await newText("then came “Cancel”");
  await tamwick.flush();
  const file = { ...tamwick.files.get(saved)!, path: "/Letter.txt", name: "Letter.txt" };
  tamwick.files.set(saved, { ...file, dirty: false });
  tamwick.sendStatus({ recovery: [{ id: waiting, name: "Untitled.txt", updated: 1 }] });
  await vi.advanceTimersByTimeAsync(0);
  expect(app.state.files).toMatchObject([
    { id: saved, name: "Letter.txt", dirty: false },
    { id: waiting, name: "Untitled.txt", dirty: true },
  ]);
});

test("a file whose draft was refused as the window closed still has unsaved changes", async () => {
  tamwick.answer({ draft: refuse("Use UTF-8 text up to 4 MiB.") });
  const id = await newText("too long");
  await tamwick.flush().catch(() => {});
  tamwick.sendStatus({ recovery: [] });
  await vi.advanceTimersByTimeAsync(0);
  expect(app.state.files).toMatchObject([{ id, dirty: true }]);
});

test("input that no model holds yet goes into each request", async () => {
  const id = await newText("cell");
  app.files.registerFlush(id, async () => type(id, "cell, committed"));
  await app.print("preview").catch(() => {});
  expect(sent("print")).toMatchObject([{ id, model: { text: "cell, committed" } }]);
});

test("input that is not entered yet is in the draft until it is given up", async () => {
  const id = await newText("saved");
  await app.save();
  const write = (text: string) =>
    app.files.setUnfinished(id, () => ({ kind: "text", text: `saved, ${text}` }));
  write("half");
  write("half a comment");
  expect(app.state.files).toMatchObject([{ dirty: true }]);
  await vi.advanceTimersByTimeAsync(450);
  expect(sent("draft").at(-1)).toMatchObject({
    model: { text: "saved, half a comment" },
    unfinished: true,
  });
  // It holds the window open, and is in the draft when the system ends it all the same.
  write("half a comment more");
  await expect(tamwick.flush()).rejects.toThrow("Finish or cancel the current edit");
  expect(drafts().at(-1)).toBe("saved, half a comment more");

  app.files.setUnfinished(id, null);
  await vi.advanceTimersByTimeAsync(450);
  expect(sent("draft").at(-1)).toEqual({ id });
  expect(app.state.files).toMatchObject([{ dirty: false }]);
  await tamwick.flush();
  await app.close(id);
  expect(app.state.files).toEqual([]);
});

test("a file is saved, printed and asked about also where its draft can't be written", async () => {
  const id = await newText("words");
  const failure = Object.assign(new Error("The disk is full."), { code: "NO_DRAFT" });
  tamwick.answer({ draft: () => Promise.reject(failure), print: () => Promise.resolve(null) });
  await app.print("preview");
  expect(sent("print")).toMatchObject([{ id, model: { text: "words" } }]);
  expect(app.state.notice).toBe("The disk is full.");
  await tamwick.flush();
  await app.save();
  expect(sent("save")).toMatchObject([{ id, model: { text: "words" } }]);
  expect(app.state).toMatchObject({ notice: "", files: [{ dirty: false }] });
});

test("a file whose folder is gone is not called saved any more", async () => {
  await newText("words");
  await app.save();
  const failure = Object.assign(new Error("This folder is no longer there."), {
    code: "FOLDER_GONE",
  });
  tamwick.answer({ save: () => Promise.reject(failure) });
  await app.save();
  expect(app.state.files).toMatchObject([{ dirty: true }]);
});

test("the draft of an open file shows its tab instead of older text", async () => {
  const id = await newText("newer");
  app.chooseSection("spreadsheets");
  await app.recover(id);
  expect(sent("recover")).toEqual([]);
  expect(app.state).toMatchObject({ section: "documents", active: id });
});

test("handed-over files open one after the other, also past one that fails", async () => {
  const view = (id: string, kind: "text" | "workbook") =>
    ({
      id,
      name: id,
      model: kind === "text" ? { kind, text: "" } : { kind, sheets: [] },
    }) as unknown as DocumentView;
  tamwick.handOver({ kind: "documents", session: view("letter", "text") });
  tamwick.handOver({ error: "Unable to open the selected file." });
  tamwick.handOver({ kind: "spreadsheets", session: view("budget", "workbook") });
  await vi.advanceTimersByTimeAsync(0);
  expect(app.state.files.map((file) => file.id)).toEqual(["letter", "budget"]);
  expect(app.state).toMatchObject({
    active: "budget",
    section: "spreadsheets",
    notice: "Unable to open the selected file.",
  });
});

test("a file that is looked at while it opens comes in front once, and goes when it is refused", async () => {
  const letter = await newText();
  const model = { kind: "workbook", sheets: [] };
  const look = { name: "budget", model, isOpening: true } as unknown as DocumentView;
  tamwick.answer({ openWorkspace: () => new Promise(() => {}) });
  void app.openFromWorkspace("budget");
  tamwick.firstLook("budget", look);
  expect(app.state).toMatchObject({ active: "budget", section: "spreadsheets" });
  tamwick.firstLook("budget");
  expect(app.state).toMatchObject({ active: letter, section: "documents" });
  expect(app.state.files).toHaveLength(1);

  tamwick.firstLook("budget", look);
  app.chooseFile(letter);
  app.show({ ...look, id: "budget", isOpening: undefined, editable: true });
  expect(app.state.active).toBe(letter);
  expect(app.state.files[1]).toMatchObject({ id: "budget", editable: true });
});

test("a section keeps the file in front only where it belongs", async () => {
  const id = await newText();
  app.chooseSection("mail");
  app.chooseSection("documents");
  expect(app.state.active).toBe(id);
  app.chooseSection("spreadsheets");
  app.chooseSection("documents");
  expect(app.state.active).toBeNull();
});

test("typing redraws nothing but the editor", async () => {
  const id = await newText("a");
  const { files } = app.state;
  type(id, "ab");
  expect(app.state.files).toBe(files);
});
