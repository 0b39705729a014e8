import { expect, test } from "vitest";
import type { SyncRule } from "../core/model/connection-view";
import { modeFor, rulesAlong } from "./sync-rules";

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

const added = (source: string, destination: string) =>
  rulesAlong(rules, source, destination)
    .filter((rule) => !rules.includes(rule))
    .map(({ path, mode }) => `${path}: ${mode}`);

test.each([
  ["Docs", "Papers", ["Papers: off", "Papers/Keep: two-way"]],
  ["Docs/a.txt", "a.txt", ["a.txt: off"]],
  ["Docs/a.txt", "Docs/b.txt", []],
  ["Films", "Old/Films", ["Old/Films: move"]],
  ["Films/a.mp4", "a.mp4", []], // it goes to the server either way
  ["Docs/Keep", "Keep", []],
  ["Same", "Other", []],
  ["Other", "Docs/Other", []], // whoever puts something there wants it so
])("what is moved from %s to %s takes along %j", (source, destination, expected) => {
  expect(added(source, destination)).toEqual(expected);
});

test("a folder has one rule, however its letters change", () => {
  const paths = rulesAlong(rules, "Docs", "DOCS").map(({ path }) => path);
  expect(paths).toEqual(["", "Films", "Same", "DOCS", "DOCS/Keep"]);
});
