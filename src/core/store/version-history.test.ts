import {
  cpSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import type { DocumentModel } from "../model/document-model";
import { textOf } from "./testing/fake-formats";
import { openedStore } from "./testing/opened-store";
import { historyKey, recordName, retireToVersions, type VersionRecord } from "./version-history";

const text = (text: string): DocumentModel => ({ kind: "text", text });

/** A text that was saved as "one", "two" and "three". */
async function savedThrice() {
  const opened = openedStore();
  const target = opened.file("a.txt", "one");
  const { id } = await opened.store.open(target);
  await opened.store.save(id, text("two"));
  await opened.store.save(id, text("three"));
  const history = path.join(opened.store.recoveryDirectory, "versions", historyKey(target));
  const record = path.join(history, readdirSync(history).sort()[0]!);
  return { ...opened, id, target, history, record };
}

test("a file that can't become an earlier version stays, with no empty folder beside it", () => {
  const { file } = openedStore();
  const target = file("a.txt", "one");
  const folder = path.dirname(target);
  const before = readdirSync(folder);
  const known = { sha256: "", bytes: 3, stamp: lstatSync(target) };
  expect(() => retireToVersions(path.join(target, "no folder"), target, known)).toThrow();
  expect(readdirSync(folder)).toEqual(before);
});

test("an earlier version opens as a file of its own", async () => {
  const { file, store, id, target } = await savedThrice();
  const [newest, oldest] = store.versions(id);
  const view = await store.openVersion(id, oldest!.id);
  expect(view).toMatchObject({ name: "a - recovered version.txt", path: "", dirty: true });
  expect(view.reason).toBe("Earlier version opened as a separate file. Save a copy to keep it.");
  expect(textOf(view.model)).toBe("one");
  expect(store.recovery().map(({ id }) => id)).toEqual([view.id]);

  const kept = store.versionEntries(id).map(({ previous }) => previous);
  for (const original of [target, kept[1]!])
    await expect(store.save(view.id, view.model, original, { allowReplace: true })).rejects.toThrow(
      "Choose a separate copy to keep the original file unchanged.",
    );
  const saved = await store.save(view.id, view.model, file("b.txt", ""), { allowReplace: true });
  expect(saved.reason).toBe("");

  writeFileSync(kept[0]!, "TWO");
  await expect(store.openVersion(id, newest!.id)).rejects.toThrow("This earlier version changed.");
  await expect(store.openVersion(id, "../a")).rejects.toThrow(
    "Choose an earlier version from this file.",
  );
  await expect(store.openVersion(id, crypto.randomUUID())).rejects.toThrow("is unavailable.");
  expect(store.sessions.size).toBe(2);
});

test.each<[string, (record: VersionRecord) => object]>([
  ["of another file", () => ({ target: "/other.txt" })],
  ["with bytes somewhere else", ({ target }) => ({ previous: target })],
  ["with another size", () => ({ bytes: 4 })],
  ["of an unknown version", () => ({ version: 3 })],
  ["under another name", () => ({ created: 1 })],
  ["of a moved file outside the workspace", () => ({ version: 2, previousOwner: "/etc/a.txt" })],
  ["of an archive that isn’t there", () => ({ version: 2, storage: "legacy-archive" })],
])("a record %s is no version", async (_, change) => {
  const { store, id, record } = await savedThrice();
  const entry = JSON.parse(readFileSync(record, "utf8")) as VersionRecord;
  writeFileSync(record, JSON.stringify({ ...entry, ...change(entry) }));
  expect(store.versions(id)).toHaveLength(1);
  writeFileSync(record, JSON.stringify(entry));
  expect(store.versions(id)).toHaveLength(2);
});

test("versions follow a moved file", async () => {
  const { store, id, target, record } = await savedThrice();
  const entry = JSON.parse(readFileSync(record, "utf8")) as VersionRecord;
  const moved = path.join(store.workspace, "Documents", "b.txt");
  renameSync(target, moved);
  const history = path.join(store.recoveryDirectory, "versions", historyKey(moved));
  mkdirSync(history);
  writeFileSync(
    path.join(history, recordName(entry)),
    JSON.stringify({ ...entry, version: 2, target: moved, previousOwner: target }),
  );
  store.session(id).path = moved;
  expect(store.versions(id)).toEqual([{ id: entry.id, created: entry.created, bytes: 3 }]);
});

test("copies kept before there were records are versions, too, wherever they were archived", async () => {
  const { store, id, target, history } = await savedThrice();
  const [first, second, relocation] = [1, 2, 3].map(() => crypto.randomUUID());
  writeFileSync(path.join(history, `0000000000007-${first}.txt`), "old");
  writeFileSync(path.join(history, `0000000000007-${second}.docx`), "another kind");
  expect(store.versions(id).at(-1)).toEqual({ id: first, created: 7, bytes: 3 });
  expect(textOf((await store.openVersion(id, first!)).model)).toBe("old");

  const owner = historyKey("/former.txt");
  const archive = path.join(store.recoveryDirectory, "history-relocations", relocation!, owner);
  const legacyName = `0000000000008-${second}.txt`;
  cpSync(path.join(history, `0000000000007-${first}.txt`), path.join(archive, legacyName));
  const entry = {
    version: 2,
    id: second,
    created: 8,
    bytes: 3,
    sha256: "0".repeat(64),
    target,
    storage: "legacy-archive",
    relocation,
    legacyOwner: owner,
    legacyName,
    previous: path.join(archive, legacyName),
  };
  writeFileSync(path.join(history, `0000000000008-${second}.json`), JSON.stringify(entry));
  expect(store.versions(id).map(({ id }) => id)).toContain(second);
});
