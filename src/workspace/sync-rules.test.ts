import { expect, test } from "vitest";
import type { SyncRule } from "../core/model/connection-view";
import { modeFor } from "./sync-rules";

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
  ["Films~", "move"],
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
