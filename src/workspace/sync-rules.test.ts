import { expect, test } from "vitest";
import type { SyncRule } from "../core/model/connection-view";
import { modeFor, rulesAfterMove } from "./sync-rules";

const rules: SyncRule[] = [
  { path: "", mode: "two-way" },
  { path: "Docs", mode: "off" },
  { path: "Docs/Keep", mode: "two-way" },
  { path: "Films", mode: "move" },
  { path: "Same", mode: "two-way" },
];

test.each([
  ["a.txt", "two-way"],
  ["Docs/a.txt", "off"],
  ["Docs2/a.txt", "two-way"],
  ["docs/a.txt", "two-way"],
  ["Docs/Keep/deep/a.txt", "two-way"],
  ["Films", "move"],
])("%s takes part as %s", (path, mode) => {
  expect(modeFor(path, rules)).toBe(mode);
});

test("between equal paths the later rule decides, and without any sync stays away", () => {
  expect(
    modeFor("a", [
      { path: "", mode: "two-way" },
      { path: "", mode: "move" },
    ]),
  ).toBe("move");
  expect(modeFor("a", [{ path: "b", mode: "two-way" }])).toBe("off");
});

test.each([
  ["Docs", "Papers", ["Papers: off", "Papers/Keep: two-way"]],
  ["Docs", "DOCS", ["DOCS: off", "DOCS/Keep: two-way"]],
  ["Docs", "films", ["films: off", "films/Keep: two-way"]],
  ["Docs/a.txt", "a.txt", []],
])("%s moves to %s with its rules", (source, destination, moved) => {
  const after = rulesAfterMove(rules, source, destination);
  const inWords = after.map(({ path, mode }) => `${path}: ${mode}`);
  expect(inWords.slice(inWords.length - moved.length)).toEqual(moved);
  expect(new Set(after.map(({ path }) => path.toLowerCase())).size).toBe(after.length);
});
