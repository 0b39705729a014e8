import { expect, test } from "vitest";
import { assertModelUnicode } from "./unicode";

const invalid = /invalid Unicode sequence/;
const complex = /too complex/;

function nested(depth: number, innermost: unknown): unknown {
  return depth === 0 ? innermost : [nested(depth - 1, innermost)];
}

test.each([
  ["a lone surrogate in a text", { text: "a\uD83D" }, invalid],
  ["a lone surrogate in a key", { cells: { "\uDE00": 1 } }, invalid],
  ["a noncharacter that XML can't carry", ["\uFFFE"], invalid],
  ["a number below 64 levels", nested(65, 1), complex],
  ["one value too many", new Array(750_000).fill(0), complex],
])("refuses %s", (_, model, sentence) => {
  expect(() => assertModelUnicode(model)).toThrow(sentence);
});

test.each([
  ["an emoji", "😀"],
  ["a number 64 levels deep", nested(64, 1)],
  ["as many values as allowed", new Array(749_999).fill(0)],
  ["nothing", null],
])("accepts %s", (_, model) => {
  expect(assertModelUnicode(model)).toBe(model);
});

test("plain text may hold noncharacters, but no broken pair", () => {
  expect(assertModelUnicode("\uFFFF", { xml: false })).toBe("\uFFFF");
  expect(() => assertModelUnicode("\uD800", { xml: false })).toThrow(invalid);
});

test("a record may stand in two places, but not inside itself", () => {
  const format = { bold: true };
  expect(() => assertModelUnicode([format, { format }, format])).not.toThrow();

  const circular: { inner: { outer?: unknown } } = { inner: {} };
  circular.inner.outer = circular;
  expect(() => assertModelUnicode(circular)).toThrow(/circular reference/);
});
