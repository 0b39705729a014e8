// Nobody loses a word: whatever fails or ends in the middle of a draft or a save,
// the file is whole and the typed text can be recovered and saved.

import {
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  rmdirSync,
  writeFileSync,
} from "node:fs";
import { spawn } from "node:child_process";
import { once } from "node:events";
import path from "node:path";
import { build } from "esbuild";
import { expect, test, vi } from "vitest";
import {
  atEachStep,
  changes,
  countSteps,
  failing,
  skipSyncing,
  systemError,
} from "../files/testing/file-faults";
import type { DocumentModel } from "../model/document-model";
import type { DocumentStore } from "./document-store";
import { fakeModel, fakePackage, textOf, unpacked } from "./testing/fake-formats";
import { openedStore } from "./testing/opened-store";

// Runs while the module loads, so it is in force before the first test opens a store.
skipSyncing();

const text = (text: string): DocumentModel => ({ kind: "text", text });

/** The first files of a user: a text, and a foreign document with macros. */
const kinds = [
  {
    name: "a.txt",
    content: (words: string) => Buffer.from(words),
    model: text,
    read: (bytes: Uint8Array) => String(bytes),
  },
  {
    name: "a.docm",
    content: (words: string) =>
      fakePackage({ kind: "document", text: words, extras: "charts", macros: "Sub" }),
    model: (words: string) => fakeModel("document", words),
    read: (bytes: Uint8Array) => unpacked(bytes).text,
  },
] as const;

type Kind = (typeof kinds)[number];

/**
 * Sets the scene for one interrupted save. The file holds "old", the draft "typed", the save
 * writes "saved", and for a.docm "latest" is drafted while that save runs. Four different words
 * let a test tell where a recovered text came from.
 */
async function openedFile(kind: Kind) {
  const opened = openedStore();
  const target = opened.file(kind.name, kind.content("old"));
  const { id } = await opened.store.open(target);
  opened.store.draft(id, kind.model("typed"));

  // Being async, it turns a draft that throws into a rejection that Promise.all receives. A plain
  // throw would come before Promise.all was called and leave the promise of the save with nobody
  // waiting for it.
  async function typeOn() {
    opened.store.draft(id, kind.model("latest"));
  }
  /** Making the bytes of a document takes time, in which somebody types on. */
  async function save() {
    const saving = opened.store.save(id, kind.model("saved"));
    // save() has already run up to its first await when typeOn() is called, so "latest" is drafted
    // after the save began and before it is over.
    await Promise.all([saving, kind.name === "a.txt" ? undefined : typeOn()]);
  }
  return { ...opened, target, id, save, read: () => kind.read(readFileSync(target)) };
}

/** Nothing of a save under way is left, in the data directory or beside the file. */
function leftovers(store: DocumentStore): string[] {
  // Recursive names are relative to their folder. The dot after unfinished-saves needs one more
  // character, so the empty notes folder passes and a note inside it counts. The last alternative
  // allows no slash: a draft such as id.json at the top counts, while files in subfolders, such as
  // kept versions, don't.
  return [store.recoveryDirectory, store.workspace]
    .flatMap((folder) => readdirSync(folder, { recursive: true }).map(String))
    .filter((name) =>
      /pending|probe|\.tmp$|\.next$|unfinished-saves.|^[^/]*\.(json|docx|macro)$/.test(name),
    );
}

test.each(kinds)("$name: a process that ends at any step of a save loses nothing", async (kind) => {
  // One undisturbed run tells how many steps there are. Each step then gets a store and folder of
  // its own, so that no run inherits what an earlier one left.
  const steps = await countSteps((await openedFile(kind)).save, changes);
  const found = new Set<string>();
  for (let at = 1; at <= steps; at += 1) {
    const { id, target, save, read, restart } = await openedFile(kind);
    await atEachStep(failing(at, "killed", true), save, changes).catch(() => undefined);

    // The restart must come before read(): a save that was cut off may have moved the file aside,
    // and only the start puts it back. Read earlier, the target could be missing.
    const store = restart();
    const wasSaved = read() === "saved";
    // "typed" was drafted before the save began, so an empty list is only right once the file
    // itself holds "saved".
    if (store.recovery().length === 0) {
      expect(wasSaved, `killed at step ${at}`).toBe(true);
      continue;
    }
    const recovered = store.recover(id);
    // Notes the text in the file and the recovered text as a pair. "old, saved" means that the
    // save had drafted its own text but the file was still, or again, the old one.
    found.add(`${read()}, ${textOf(recovered.model)}`);
    expect(recovered.path).toBe(target);

    // The next save just works: our own unfinished one is no change by somebody else.
    await store.save(id, kind.model("in the end"));
    expect(read(), `killed at step ${at}`).toBe("in the end");
    // Each replaced file becomes a version. If the cut-off save reached the file, "old" and
    // "saved" were replaced, which makes 2; otherwise "in the end" replaced just "old", which
    // makes 1.
    expect(store.versions(id), `killed at step ${at}`).toHaveLength(wasSaved ? 2 : 1);
    expect(leftovers(store), `killed at step ${at}`).toEqual([]);
  }
  // The exact set also proves that the kills fell into every phase of the save. With a.docm,
  // "saved, latest" stands where a.txt has "saved, saved", because the words typed during the save
  // must outlive it.
  expect([...found].sort()).toEqual(
    kind.name === "a.txt"
      ? ["old, saved", "old, typed", "saved, saved"]
      : ["old, latest", "old, saved", "old, typed", "saved, latest"],
  );
});

/**
 * Both messages must go on after the reason with a sentence about the user's work, so a bare
 * system error does not match.
 */
const saysWhatIsSafe =
  /^(The disk is full|This folder cannot safely publish a complete file)\. Your /;

/** Removing needs no room. */
const growing = changes.filter((call) => !call.startsWith("rm"));

test.each(kinds)("$name: a disk that is full at any step of a save loses nothing", async (kind) => {
  const steps = await countSteps((await openedFile(kind)).save, growing);
  for (let at = 1; at <= steps; at += 1) {
    const { id, save, read, store, restart } = await openedFile(kind);
    // The error becomes the result. A save that gets through in spite of the failing step leaves
    // undefined here, which is allowed too.
    const failure = await atEachStep(failing(at, "ENOSPC"), save, growing).catch((error) => error);
    if (failure) expect(failure.message, `full at step ${at}`).toMatch(saysWhatIsSafe);
    // Read without a restart: unlike a killed process, this one lives on and must itself leave a
    // whole file at the path.
    expect(["old", "saved"]).toContain(read());

    await store.save(id, kind.model("in the end"));
    expect(read(), `full at step ${at}`).toBe("in the end");
    expect(leftovers(restart()), `full at step ${at}`).toEqual([]);
  }
});

test("the list of drafts holds what can be read, newest first", () => {
  const { store, restart } = openedStore();
  // The first one created is drafted last, at 2000, so the expected order can only come from the
  // time of the draft and not from the time of creation.
  const [first, second] = [store.create("text"), store.create("text")];
  for (const [time, { id }] of [
    [1_000, second],
    [2_000, first],
  ] as const) {
    // Without fake timers, vitest replaces only the date here, and real timers go on running.
    vi.setSystemTime(time);
    // The typed text looks like the fields of a draft. A list that searched the raw file for them,
    // instead of respecting JSON strings, could report 1 as the time.
    store.draft(id, text(`,"model":{ "updated":1}`));
  }
  vi.useRealTimers();
  const draft = (name: string) => path.join(store.recoveryDirectory, `${name}.json`);
  // A whole draft under a foreign name: the id inside is still that of the first one. The next
  // copy lacks its last 5 bytes and is no longer valid JSON. Neither may appear in the list.
  writeFileSync(draft("0-0"), readFileSync(draft(first.id)));
  writeFileSync(draft("0-1"), readFileSync(draft(first.id)).subarray(0, -5));
  // Written by hand: the same facts, in another order.
  writeFileSync(
    draft("0-2"),
    `{"updated":3000,"name":"b.txt","model":{"kind":"text","text":"b"},"id":"0-2"}`,
  );

  const expected = [
    { id: "0-2", name: "b.txt", updated: 3_000 },
    { id: first.id, name: "Untitled.txt", updated: 2_000 },
    { id: second.id, name: "Untitled.txt", updated: 1_000 },
  ];
  expect(store.recovery()).toEqual(expected);
  const later = restart();
  expect(later.recovery()).toEqual(expected);
  // What the list leaves out is still told apart when it is asked for by name: a wrong id, a
  // damaged file, and a name that would lead out of the recovery directory.
  expect(() => later.recover("0-0")).toThrow("Recovery item does not match the saved draft.");
  expect(() => later.recover("0-1")).toThrow("This recovery draft is damaged");
  expect(() => later.recover("../0-2")).toThrow("Invalid recovery item.");
  expect(textOf(later.recover("0-2").model)).toBe("b");
  expect(later.recover(first.id)).toMatchObject({ dirty: true, editable: true, path: "" });
  store.clearDraft("0-2");
  expect(store.recovery()).toEqual(expected.slice(1));
});

test("a file that is open is newer than its draft", () => {
  const { store } = openedStore();
  const { id } = store.create("text");
  store.draft(id, text("draft"));
  // Set directly on the session, so the file on the disk still says "draft". Recovering an open id
  // must hand back that session and not load a second one over it.
  store.session(id).model = text("newer");
  expect(textOf(store.recover(id).model)).toBe("newer");
  expect(store.sessions.size).toBe(1);
});

test("a draft whose packages changed is refused and kept", async () => {
  const { store, file, restart } = openedStore();
  // With both extras and macros, the draft keeps two packages beside it, and each is checked on
  // its own below.
  const content = { kind: "document", text: "old", extras: "charts", macros: "Sub" } as const;
  const { id } = await store.open(file("a.docm", fakePackage(content)));
  store.draft(id, fakeModel("document", "typed"));
  const kept = (kind: string) => path.join(store.recoveryDirectory, `${id}.source.${kind}`);

  for (const [kind, changed, gone] of [
    ["docx", "Imported recovery source changed.", "Imported recovery source is invalid."],
    ["macro", "Macro recovery source changed.", "Macro recovery source is invalid."],
  ] as const) {
    const bytes = readFileSync(kept(kind));
    // The replacement is a readable package with other words, so it can be refused only because
    // its content differs. Each attempt uses a new store, since one that has the file open would
    // answer from memory.
    writeFileSync(kept(kind), fakePackage({ ...content, text: "other" }));
    expect(() => restart().recover(id)).toThrow(changed);
    rmSync(kept(kind));
    expect(() => restart().recover(id)).toThrow(gone);
    // Puts the right bytes back, so that the next round fails for its own package alone and the
    // last recovery succeeds.
    writeFileSync(kept(kind), bytes);
  }
  expect(restart().recover(id)).toMatchObject({
    imported: true,
    macrosPreserved: true,
    extension: ".docm",
    reason: "Macros are preserved. Supported macros run only when selected.",
  });
});

test("a save to a drive that is gone waits for the drive", async () => {
  const { folder, store, restart } = openedStore();
  const drive = path.join(folder, "drive");
  mkdirSync(drive);
  const target = path.join(drive, "a.txt");
  writeFileSync(target, "old");
  const { id } = await store.open(target);
  // Throws at every step for as long as the target is missing, so the failing save can't move the
  // old file back either. That is what a crash leaves behind.
  await atEachStep(
    (_, call) => {
      // Ends while nothing stands at the file's path.
      if (!existsSync(target)) throw systemError(`killed before ${call}`);
    },
    () => store.save(id, text("new")),
  ).catch(() => undefined);
  expect(existsSync(target)).toBe(false);

  renameSync(drive, `${drive}-unplugged`);
  restart();
  mkdirSync(drive); // The empty place of a drive that isn't connected.
  // The folder at this path now has another inode and no stage of the save in it, so the note has
  // to be kept and nothing written.
  restart();
  // Removes only an empty folder, so it would throw if the start before had put anything there.
  rmdirSync(drive);
  renameSync(`${drive}-unplugged`, drive);
  const later = restart();
  expect(readFileSync(target, "utf8")).toBe("old");
  expect(readdirSync(drive)).toEqual(["a.txt"]);
  expect(textOf(later.recover(id).model)).toBe("new");
  expect(later.versions(id)).toEqual([]);
});

const gone = "This folder is no longer there. Your work is kept in Recovery: save a separate copy.";

test.each([
  ["whose drive is unplugged", (drive: string) => mkdirSync(drive)],
  ["that was renamed", () => {}],
])("nothing is saved into a folder %s", async (_, leaveBehind) => {
  const { folder, store, restart } = openedStore();
  const drive = path.join(folder, "drive");
  const target = path.join(drive, "a.txt");
  mkdirSync(drive);
  writeFileSync(target, "old");
  const { id } = await store.open(target);
  renameSync(drive, `${drive}-elsewhere`);
  leaveBehind(drive);
  // The data directory is left out, because drafts may change it. Everything else must look the
  // same after both refused saves.
  const before = readdirSync(folder, { recursive: true }).filter((name) => !/data/.test(`${name}`));

  await expect(store.save(id, text("new"))).rejects.toThrow(gone);
  const later = restart();
  const recovered = later.recover(id);
  expect(textOf(recovered.model)).toBe("new");
  await expect(later.save(id, recovered.model)).rejects.toThrow(gone);
  const now = readdirSync(folder, { recursive: true }).filter((name) => !/data/.test(`${name}`));
  expect(now).toEqual(before);

  // Back again, perhaps as another device: the file is the one that was opened.
  rmSync(drive, { recursive: true, force: true });
  mkdirSync(drive);
  writeFileSync(target, "old");
  await later.save(id, recovered.model);
  expect(readFileSync(target, "utf8")).toBe("new");
  // A file that alone was deleted is written again.
  rmSync(target);
  await later.save(id, text("newer"));
  expect(readFileSync(target, "utf8")).toBe("newer");
});

/** No file can be made in the data directory, but for what fits into the spare room. */
function whileDataDiskIsFull<Result>(store: DocumentStore, action: () => Promise<Result>) {
  // The state of the spare file at the beginning decides. With room, creating files fails until
  // the spare file is removed, and then works. Without room, it fails throughout, and the spare
  // file can't be created either.
  const spare = path.join(store.recoveryDirectory, "spare-room");
  const hadRoom = existsSync(spare);
  return atEachStep((_, call, [place, flag]) => {
    const grows =
      call === "openSync" && flag === "wx" && folderBehind(place).startsWith(store.dataDirectory);
    if (grows && existsSync(spare) === hadRoom) throw systemError("ENOSPC");
  }, action);
}

/** Files are also reached through their open folder. */
const folderBehind = (file: unknown) => realpathSync(path.dirname(`${file}`));

test("a full data disk stops no save, and takes no version", async () => {
  const { folder, store, file } = openedStore();
  const target = file("a.txt", "old");
  const { id } = await store.open(target);
  const save = (content: string, place?: string) =>
    whileDataDiskIsFull(store, () => store.save(id, text(content), place));

  await expect(save("new")).rejects.toThrow(
    "This file was not saved. The disk is full. Your latest edits are still open here, but they are not in Recovery yet.",
  );
  expect(readFileSync(target, "utf8")).toBe("old");
  // A copy at a new path replaces nothing, so it needs no safety in the data directory. Saving
  // over a.txt did, and was refused.
  await save("new", path.join(folder, "b.txt"));
  expect(readFileSync(path.join(folder, "b.txt"), "utf8")).toBe("new");

  // Called outside the simulated full disk, or the spare file itself could not be made.
  store.spareRoom.keep();
  await save("newer");
  expect(readFileSync(path.join(folder, "b.txt"), "utf8")).toBe("newer");
  expect(store.versions(id)).toHaveLength(1);
  expect(leftovers(store)).toEqual([]);
});

test("the last drafts fit into the spare room of a full disk, or it is told", async () => {
  const { store, restart } = openedStore();
  const { id } = store.create("text");
  const draft = () => whileDataDiskIsFull(store, async () => store.draft(id, text("last words")));
  const end = () => whileDataDiskIsFull(store, async () => store.beginLastDrafts());
  await expect(draft()).rejects.toThrow("they are not in Recovery yet");
  await expect(end()).rejects.toThrow("they are not in Recovery yet");
  store.spareRoom.keep();
  // No text is handed over here: the store still holds "last words" from the draft that failed and
  // writes them now.
  await end();
  expect(textOf(restart().recover(id).model)).toBe("last words");
});

test("the name of a draft is on the disk when its bytes are", async () => {
  const { store } = openedStore();
  const { id } = store.create("text");
  const calls: string[] = [];
  await atEachStep(
    (_, call) => void calls.push(call),
    () => store.draft(id, text("typed")),
    changes,
  );
  // A rename is lasting only once its folder is synced, so a sync must follow the last rename.
  // Syncing just the bytes before it could lose the name in a power cut.
  expect(calls.lastIndexOf("fsyncSync")).toBeGreaterThan(calls.lastIndexOf("renameSync"));
});

test("input that is not entered yet is drafted beside the open file", async () => {
  const { store, file, restart } = openedStore();
  const { id } = await store.open(file("a.txt", "old"));
  store.draftUnfinished(id, text("old, half a comm"));
  // The session must not notice the half-entered text: it stays clean and shows what was opened,
  // while a restart recovers the longer text.
  expect(store.view(store.session(id))).toMatchObject({ dirty: false, model: text("old") });
  expect(textOf(restart().recover(id).model)).toBe("old, half a comm");
  store.draftUnfinished(id, undefined);
  expect(store.recovery()).toEqual([]);

  store.draft(id, text("typed"));
  store.draftUnfinished(id, text("typed, half a comm"));
  // Taking the unfinished text back returns to the ordinary draft beneath it, here "typed". Above,
  // where there was none, the draft disappeared.
  store.draftUnfinished(id, undefined);
  expect(textOf(restart().recover(id).model)).toBe("typed");
});

test("an application that is killed in the middle of a save has its file back at the next start", async () => {
  const { folder, store, file, restart } = openedStore();
  const target = file("a.txt", "old");
  const program = path.join(folder, "halted-save.mjs");
  // The child is run by plain Node, so the TypeScript and its imports are bundled first. The
  // format must be ESM because the program awaits at its top level.
  await build({
    entryPoints: [path.join(import.meta.dirname, "testing", "halted-save.ts")],
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
  });
  const child = spawn(process.execPath, [program, store.dataDirectory, store.workspace, target], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  // The child prints the id only at the moment it halts, so the first output also says that the
  // old file has been moved aside.
  const [id] = await once(child.stdout, "data");
  expect(existsSync(target)).toBe(false);
  child.kill("SIGKILL");
  // The child must be gone before the next start works on the same directories.
  await once(child, "exit");

  const later = restart();
  expect(readFileSync(target, "utf8")).toBe("old");
  await later.save(String(id), later.recover(String(id)).model);
  expect(readFileSync(target, "utf8")).toBe("new");
});
