import { expect, test } from "vitest";
import type { SyncRule } from "../core/model/connection-view";
import { bookOf, exposedPlaces, isPrivate, withChosen, withMoved } from "./rule-book";
import { modeFor } from "./sync-rules";

const book = bookOf({
  chosen: [
    { path: "", mode: "two-way" },
    { path: "Docs", mode: "off" },
    { path: "Docs/Keep", mode: "two-way" },
    { path: "Films", mode: "move" },
  ],
  held: [],
  proofs: new Map(),
});
const inWords = (rules: readonly SyncRule[]) => rules.map(({ path, mode }) => `${path}: ${mode}`);

test.each([
  ["Docs", "Papers", [": two-way", "Films: move", "Papers: off", "Papers/Keep: two-way"]],
  ["Docs", "DOCS", [": two-way", "Films: move", "DOCS: off", "DOCS/Keep: two-way"]],
  ["Docs/a.txt", "a.txt", inWords(book.chosen)], // its user is asked about that
])("%s moves to %s with its rules, and there is no other one", (source, destination, expected) => {
  const moved = withMoved(book, source, destination);
  expect(inWords(moved.chosen)).toEqual(expected);
  const back = withMoved(moved, destination, source);
  expect(new Set(inWords(back.chosen))).toEqual(new Set(inWords(book.chosen)));
});

test("the place that something private has left is held until it is known what comes there", () => {
  const moved = withMoved(book, "Docs", "Papers");
  expect(modeFor("Docs/a.txt", moved.rules)).toBe("off");
  expect(modeFor("Docs/a.txt", withMoved(moved, "Notes", "Docs").rules)).toBe("two-way");
});

test("a list of rules from before a move sets nothing private free", () => {
  const moved = withMoved(book, "Docs", "Papers");
  expect(modeFor("Papers/a.txt", withChosen(moved, book.chosen).rules)).toBe("off");
  const freed = moved.chosen.filter(({ path }) => path !== "Papers");
  expect(modeFor("Papers/a.txt", withChosen(moved, freed).rules)).toBe("two-way");
});

test.each([
  ["Docs/a.txt", "a.txt", { isCopy: false }, ["a.txt"]],
  ["Docs/a.txt", "Docs/b.txt", { isCopy: false }, []],
  ["Docs", "Papers", { isCopy: false }, []], // its rule goes along
  ["Docs", "Papers", { isCopy: true }, ["Papers"]],
  ["Docs/Keep", "Keep", { isCopy: true }, []],
  ["Films/a.mp4", "a.mp4", { isCopy: false }, []],
])("from %s to %s, %j: what is private and would be synced", (source, destination, how, places) => {
  const after = how.isCopy ? book : withMoved(book, source, destination);
  expect(exposedPlaces(book, after, { source, destination })).toEqual(places);
});

test("a workspace that usually stays here makes nothing private", () => {
  const chosen: SyncRule[] = [
    { path: "", mode: "off" },
    { path: "Documents", mode: "two-way" },
  ];
  const usual = bookOf({ ...book, chosen });
  expect(isPrivate(usual, "Desk/a.txt")).toBe(false);
  const move = { source: "Desk/a.txt", destination: "Documents/a.txt" };
  expect(exposedPlaces(usual, usual, move)).toEqual([]);
});
