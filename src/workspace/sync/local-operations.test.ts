import { mkdirSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import type { SyncRule } from "../../core/model/connection-view";
import type { LocalSyncChange } from "../../core/services/workspace";
import { assertFollows, rememberLocalOperation } from "./local-operations";
import { SyncMemory } from "./sync-memory";

const selections: SyncRule[] = [
  { path: "", mode: "two-way" },
  { path: "Private", mode: "off" },
];

/** Both sides have "a.txt" and "F/b.txt". */
function notes() {
  const root = scratchFolder();
  mkdirSync(path.join(root, "data"));
  const statePath = path.join(root, "data", "sync.json");
  const memory = new SyncMemory({ statePath, origin: "", root });
  for (const file of ["a.txt", "F/b.txt"])
    memory.files.set(file, { id: "1", revision: 1, hash: "0".repeat(64) });
  return { memory, root };
}

/**
 * "a.txt > b.txt" moves, "a.txt >" trashes, "a.txt < b.txt" restores to the second place. In
 * the folder "F ()" the file is missing.
 */
function change(text: string): LocalSyncChange {
  const [, source, gone, arrow, destination] = /^(\S+) (\(\) )?([<>]) ?(\S*)$/.exec(text)!;
  const kind = arrow === "<" ? "restore" : destination ? "move" : "trash";
  const files = source!.endsWith(".txt") ? [source!] : gone ? [] : [`${source}/b.txt`];
  return {
    id: crypto.randomUUID(),
    kind,
    source: source!,
    destination: destination || null,
    files,
  };
}

test.each([
  [["a.txt > b.txt", "b.txt > c.txt"], { "a.txt": "c.txt" }],
  [["a.txt > b.txt", "b.txt > a.txt"], {}], // back where it was
  [["a.txt > b.txt", "b.txt >"], { "a.txt": null }],
  [["a.txt >", "a.txt < a.txt"], {}],
  [["a.txt >", "a.txt < c.txt"], { "a.txt": "c.txt" }],
  [["new.txt > b.txt"], {}], // the server doesn't know it
  [["F > G", "G/b.txt > b.txt", "G > H"], { "F/b.txt": "b.txt" }],
  [["F () > G", "G () > H", "H () >"], { "F/b.txt": null }], // it was gone before
  [["a.txt > b.txt", "new.txt > a.txt", "a.txt > c.txt"], { "a.txt": "b.txt" }],
])("%j", (changes, expected) => {
  const noted = notes();
  for (const text of changes) rememberLocalOperation(noted, change(text), selections);
  const places = [...noted.memory.files].flatMap(([from, { away }]) =>
    away ? [[from, away.to]] : [],
  );
  expect(Object.fromEntries(places)).toEqual(expected);
});

test("what can’t be followed is refused before it is made, and taken as it is afterwards", () => {
  const noted = notes();
  const leaving = change("a.txt > Private/a.txt");
  const refusal = new Error("Keep both sides of this move inside the synchronized workspace.");
  expect(() => assertFollows(noted, leaving, selections)).toThrow(refusal);
  rememberLocalOperation(noted, change("a.txt > b.txt"), selections);
  expect(() => assertFollows(noted, change("b.txt > Private/b.txt"), selections)).toThrow(refusal);

  const taken = notes();
  rememberLocalOperation(taken, leaving, selections);
  expect(taken.memory.files.has("a.txt")).toBe(false); // the server's copy comes back
});
