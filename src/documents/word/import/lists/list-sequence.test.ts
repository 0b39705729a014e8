import { expect, test } from "vitest";
import { wordListSequence } from "./list-sequence";

type Item = { level?: number; instance?: string; start?: number; restart?: boolean };

test.each<[string, Item[], number[]]>([
  [
    "a new item further out begins the inner count again",
    [{}, { level: 1 }, {}, { level: 1 }],
    [1, 1, 2, 1],
  ],
  ["lists of one definition share their count", [{}, {}, { instance: "2" }, {}], [1, 2, 3, 4]],
  [
    "a list with its own start begins there once, and the others follow",
    [
      {},
      { instance: "2", start: 7, restart: true },
      {},
      { instance: "2", start: 7, restart: true },
    ],
    [1, 7, 8, 9],
  ],
  ["an inner list may come first", [{ level: 2, start: 3 }, {}], [3, 1]],
])("%s", (_, items, numbers) => {
  const count = wordListSequence();
  const usual = { identity: "nsid:1", instance: "1", level: 0, start: 1, restart: false };
  expect(items.map((item) => count({ ...usual, ...item }))).toEqual(numbers);
});

test("refuses what is no list", () => {
  const list = { identity: "", instance: "1", level: 0, start: 1, restart: false };
  expect(() => wordListSequence()(list)).toThrow("Invalid Word list sequence.");
});
