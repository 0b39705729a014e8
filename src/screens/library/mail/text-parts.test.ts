import { expect, test } from "vitest";
import { textParts } from "./text-parts";

const lines = "A line of a long letter\n".repeat(5_000);

test.each([
  ["a short text", "one\ntwo\n", "one\ntwo\n"],
  ["lines", lines, lines],
  ["one line of words", "word ".repeat(20_000), "word ".repeat(20_000)],
  ["one word", "x".repeat(50_000), "x".repeat(50_000)],
  ["an empty text", "", ""],
])("%s stays whole", (name, text, whole) => {
  const parts = textParts(text);
  expect(parts.join(name === "lines" ? "\n" : "")).toBe(whole);
  expect(Math.max(...parts.map(({ length }) => length))).toBeLessThanOrEqual(20_000);
});
