// Nobody loses a word: whatever fails or ends in the middle of a draft or a save,
// the file is whole and the typed text can be recovered and saved.

import {
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { atEachStep, changes, countSteps, failing } from "../files/testing/file-faults";
import type { DocumentModel } from "../model/document-model";
import type { DocumentStore } from "./document-store";
import { fakeModel, fakePackage, textOf, unpacked } from "./testing/fake-formats";
import { openedStore } from "./testing/opened-store";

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

function openedFile(kind: Kind) {
  const opened = openedStore();
  const target = opened.file(kind.name, kind.content("old"));
  const { id } = opened.store.open(target);
  opened.store.draft(id, kind.model("typed"));

  async function typeOn() {
    opened.store.draft(id, kind.model("latest"));
  }
  /** Making the bytes of a document takes time, in which somebody types on. */
  async function save() {
    const saving = opened.store.save(id, kind.model("saved"));
    await Promise.all([saving, kind.name === "a.txt" ? undefined : typeOn()]);
  }
  return { ...opened, target, id, save, read: () => kind.read(readFileSync(target)) };
}

/** Nothing of a save under way is left, in the data directory or beside the file. */
function leftovers(store: DocumentStore): string[] {
  return [store.recoveryDirectory, store.workspace]
    .flatMap((folder) => readdirSync(folder, { recursive: true }).map(String))
    .filter((name) =>
      /pending|probe|\.tmp$|\.next$|unfinished-saves.|^[^/]*\.(json|docx|macro)$/.test(name),
    );
}

test.each(kinds)("$name: a process that ends at any step of a save loses nothing", async (kind) => {
  const steps = await countSteps(openedFile(kind).save, changes);
  const found = new Set<string>();
  for (let at = 1; at <= steps; at += 1) {
    const { id, target, save, read, restart } = openedFile(kind);
    await atEachStep(failing(at, "killed", true), save, changes).catch(() => undefined);

    const store = restart();
    const wasSaved = read() === "saved";
    if (store.recovery().length === 0) {
      expect(wasSaved, `killed at step ${at}`).toBe(true);
      continue;
    }
    const recovered = store.recover(id);
    found.add(`${read()}, ${textOf(recovered.model)}`);
    expect(recovered.path).toBe(target);

    // The next save just works: our own unfinished one is no change by somebody else.
    await store.save(id, kind.model("in the end"));
    expect(read(), `killed at step ${at}`).toBe("in the end");
    expect(store.versions(id), `killed at step ${at}`).toHaveLength(wasSaved ? 2 : 1);
    expect(leftovers(store), `killed at step ${at}`).toEqual([]);
  }
  expect([...found].sort()).toEqual(
    kind.name === "a.txt"
      ? ["old, saved", "old, typed", "saved, saved"]
      : ["old, latest", "old, saved", "old, typed", "saved, latest"],
  );
});

const saysWhatIsSafe =
  /^(The disk is full|This folder cannot safely publish a complete file)\. Your /;

/** Removing needs no room. */
const growing = changes.filter((call) => !call.startsWith("rm"));

test.each(kinds)("$name: a disk that is full at any step of a save loses nothing", async (kind) => {
  const steps = await countSteps(openedFile(kind).save, growing);
  for (let at = 1; at <= steps; at += 1) {
    const { id, save, read, store, restart } = openedFile(kind);
    const failure = await atEachStep(failing(at, "ENOSPC"), save, growing).catch((error) => error);
    if (failure) expect(failure.message, `full at step ${at}`).toMatch(saysWhatIsSafe);
    expect(["old", "saved"]).toContain(read());

    await store.save(id, kind.model("in the end"));
    expect(read(), `full at step ${at}`).toBe("in the end");
    expect(leftovers(restart()), `full at step ${at}`).toEqual([]);
  }
});
