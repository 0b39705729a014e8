import {
  appendFileSync,
  existsSync,
  linkSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { SyncRule } from "../../core/model/connection-view";
import { readSyncState, writeSyncState } from "./state-file";
import { SyncMemory } from "./sync-memory";

const everything: SyncRule[] = [{ path: "", mode: "two-way" }];
const base = (revision: number, digit = "0") => ({ id: "1", revision, hash: digit.repeat(64) });
const sent = (digit: string) => ({ hash: digit.repeat(64), size: 1, uploadId: "1" });

function places() {
  const statePath = path.join(scratchFolder(), "data", "sync.json");
  return { statePath, origin: "https://home.example", root: "/Tamwick" };
}

test("what was noted before a crash is there again, but for a line that was cut", async () => {
  const place = places();
  const memory = new SyncMemory(place);
  for (let number = 0; number < 2_500; number += 1) memory.files.set(`${number}.txt`, base(1));
  memory.files.set("__proto__", base(2));
  await memory.tidy(() => undefined);
  memory.files.delete("1.txt");
  memory.save();
  appendFileSync(`${place.statePath}.log`, '\n{"files":{"0.txt":nu');
  memory.files.set("constructor", base(3));
  memory.save();

  expect([...new SyncMemory(place).files]).toEqual([...memory.files]);
  expect(Object.keys(readSyncState(place.statePath)!.files as object)).toHaveLength(2_501);
});

test.each([
  ["stays", () => {}],
  ["is trashed", (memory: SyncMemory) => memory.forget("a.txt")],
  ["moves", (memory: SyncMemory) => memory.follow("a.txt", "b.txt")],
  ["gets another text", (memory: SyncMemory) => memory.agree("a.txt", base(2, "2"))],
  ["is sent once more", (memory: SyncMemory) => memory.sent.set("a.txt", sent("2"))],
  [
    "moves while it is sent once more",
    (memory: SyncMemory) => {
      memory.sent.set("a.txt", sent("2"));
      memory.save();
      memory.noteAway("a.txt", { to: "b.txt" });
    },
  ],
])("after a restart, a file that was sent and then %s is known as before", (_, change) => {
  const place = places();
  const memory = new SyncMemory(place);
  memory.save();
  memory.sent.set("a.txt", sent("1"));
  memory.save();
  memory.agree("a.txt", base(1, "1"));
  memory.save();
  change(memory);
  memory.save();
  const next = new SyncMemory(place);
  expect([next.files, next.sent]).toEqual([memory.files, memory.sent]);
});

test("a log that was left beside its newer file changes nothing in it", async () => {
  const place = places();
  const log = `${place.statePath}.log`;
  const memory = new SyncMemory(place);
  memory.save();
  memory.sent.set("a.txt", sent("1"));
  await memory.tidy(() => undefined);
  memory.agree("a.txt", base(1, "1"));
  memory.agree("b.txt", base(1));
  memory.save();
  memory.sent.set("a.txt", sent("2"));
  memory.save();
  const lines = readFileSync(log);
  await memory.tidy(() => undefined);
  expect(existsSync(log)).toBe(false);
  writeFileSync(log, lines);
  expect(new SyncMemory(place).files).toEqual(memory.files);
});

test("files that leave two-way sync are compared anew when they return", () => {
  const place = places();
  const memory = new SyncMemory(place);
  memory.files.set("Old/a.txt", base(1));
  memory.files.set("b.txt", base(1));
  memory.useRules(everything);
  memory.save();
  const next = new SyncMemory(place);
  next.useRules([...everything, { path: "Old", mode: "off" }]);
  expect([...next.files.keys()]).toEqual(["b.txt"]);
  next.save();
  expect([...new SyncMemory(place).files.keys()]).toEqual(["b.txt"]);
});

test("reading writes nothing, so that sync also starts on a full disk", () => {
  const place = places();
  const memory = new SyncMemory(place);
  memory.save();
  memory.files.set("a.txt", base(1));
  memory.save();
  const folder = path.dirname(place.statePath);
  const looks = () =>
    readdirSync(folder).map((name) => {
      const { ino, ctimeMs } = lstatSync(path.join(folder, name));
      return { name, ino, ctimeMs };
    });
  const before = looks();
  expect(new SyncMemory(place).files.has("a.txt")).toBe(true);
  new SyncMemory(place).useRules([{ path: "", mode: "off" }]);
  expect(looks()).toEqual(before);
});

test.each([
  ["a list", "[]"],
  ["half a file", '{"files":'],
  ["another server", '{"origin":"https://other.example","root":"/Tamwick","files":{"a":{}}}'],
  ["no table of files", '{"origin":"https://home.example","root":"/Tamwick","files":[]}'],
])("a state with %s counts as none", (_, text) => {
  const place = places();
  mkdirSync(path.dirname(place.statePath));
  writeFileSync(place.statePath, text);
  const memory = new SyncMemory(place);
  expect(memory.isNew).toBe(true);
  memory.files.set("b.txt", base(1));
  memory.save();
  expect([...new SyncMemory(place).files.keys()]).toEqual(["b.txt"]);
});

test.each([
  ["link", symlinkSync],
  ["second name", linkSync],
] as const)("a %s in the state’s place is refused", (_, link) => {
  const folder = scratchFolder();
  const [state, other] = ["state.json", "other.json"].map((name) => path.join(folder, name)) as [
    string,
    string,
  ];
  writeFileSync(other, "{}");
  link(other, state);
  expect(() => readSyncState(state)).toThrow("The sync-state path is linked");
  expect(() => writeSyncState(state, { a: 1 })).toThrow("The sync-state path is linked");
  expect(readFileSync(other, "utf8")).toBe("{}");
});

test("a state up to the limit is read, and no more", () => {
  const state = path.join(scratchFolder(), "state.json");
  writeSyncState(state, { a: 1 });
  expect(readSyncState(state, { limit: 7 })).toEqual({ a: 1 });
  expect(() => readSyncState(state, { limit: 6 })).toThrow("exceeds its safe size limit");
  expect(() => writeSyncState(state, { a: 10 }, { limit: 7 })).toThrow(
    "exceeds its safe size limit",
  );
  expect(readSyncState(state)).toEqual({ a: 1 });
});
