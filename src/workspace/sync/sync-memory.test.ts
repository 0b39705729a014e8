import {
  appendFileSync,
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
const base = (revision: number) => ({ id: "1", revision, hash: "0".repeat(64) });

function places(selections = everything) {
  const statePath = path.join(scratchFolder(), "data", "sync.json");
  return { statePath, origin: "https://home.example", root: "/Tamwick", selections };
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
  expect(Object.keys(readSyncState(place.statePath).files as object)).toHaveLength(2_501);
});

test("files that leave two-way sync are compared anew when they return", () => {
  const place = places();
  const memory = new SyncMemory(place);
  memory.files.set("Old/a.txt", base(1));
  memory.files.set("b.txt", base(1));
  memory.save();
  const without = new SyncMemory({
    ...place,
    selections: [...everything, { path: "Old", mode: "off" }],
  });
  expect([...without.files.keys()]).toEqual(["b.txt"]);
  without.save();
  expect([...new SyncMemory(place).files.keys()]).toEqual(["b.txt"]);
});

test("reading writes nothing, so that sync also starts on a full disk", () => {
  const place = places();
  const memory = new SyncMemory(place);
  memory.save();
  memory.files.set("a.txt", base(1));
  memory.save();
  const folder = path.dirname(place.statePath);
  const looks = () => readdirSync(folder).map((name) => lstatSync(path.join(folder, name)));
  const before = looks();
  expect(new SyncMemory(place).files.has("a.txt")).toBe(true);
  new SyncMemory({ ...place, selections: [{ path: "", mode: "off" }] });
  expect(looks()).toEqual(
    before.map((look) => ({ ...look, atime: expect.anything(), atimeMs: expect.anything() })),
  );
});

test("what an older version noted means the same today", () => {
  const place = places();
  mkdirSync(path.dirname(place.statePath));
  const move = (destination: string | null, revision = 1) => ({
    operation: crypto.randomUUID(),
    kind: destination === null ? "trash" : "move",
    destination,
    base: base(revision),
  });
  const upload = { hash: "1".repeat(64), size: 5 };
  const state = {
    origin: place.origin,
    root: place.root,
    selections: everything,
    files: {
      "moved.txt": base(1),
      "other.txt": base(2),
      "edited.txt": { ...base(1), sent: upload },
    },
    moved: {},
    localOperations: { "moved.txt": move("b.txt"), "other.txt": move(null) },
  };
  writeFileSync(place.statePath, JSON.stringify(state));
  const sent = { id: "upload", revision: 0, hash: upload.hash };
  const line = {
    files: { "new.txt": { ...sent, isNew: true, sent: upload } },
    localOperations: { "new.txt": { ...move(null), base: sent } },
  };
  writeFileSync(`${place.statePath}.log`, `\n${JSON.stringify(line)}`);

  const memory = new SyncMemory(place);
  memory.save();
  for (const { files, sent } of [memory, new SyncMemory(place)]) {
    expect(Object.fromEntries(files)).toEqual({
      "moved.txt": { ...base(1), away: { to: "b.txt" } },
      "other.txt": base(2), // another file stands there since then
      "edited.txt": base(1),
    });
    expect(Object.fromEntries(sent)).toMatchObject({
      "edited.txt": upload,
      "new.txt": { ...upload, uploadId: "upload", away: { to: null } },
    });
  }
});

const preserved = "Local files and prior sync receipts are preserved.";

test.each([
  ["a list", "[]", `The saved sync state must be an object. ${preserved}`],
  ["half a file", '{"files":', `The saved sync state is not valid UTF-8 JSON. ${preserved}`],
  [
    "another server",
    '{"origin":"https://other.example"}',
    "Sync folder or server changed; use a new connection state",
  ],
  [
    "no table of files",
    '{"origin":"https://home.example","root":"/Tamwick","files":[]}',
    "Invalid sync connection state; local files are retained",
  ],
])("a state with %s is left alone", (_, text, message) => {
  const place = places();
  mkdirSync(path.dirname(place.statePath));
  writeFileSync(place.statePath, text);
  expect(() => new SyncMemory(place)).toThrow(message);
  expect(readFileSync(place.statePath, "utf8")).toBe(text);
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
