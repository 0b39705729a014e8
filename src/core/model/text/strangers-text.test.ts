import { expect, test } from "vitest";
import { strangersText } from "./strangers-text";

test.each([
  ["no text", null, ""],
  ["letters with the marks that languages put on them", "ซึ้ง שָׁלוֹם Việt", "ซึ้ง שָׁלוֹם Việt"],
  ["more marks than any letter has", `a${"\u0301".repeat(60_000)}b`, `a${"\u0301".repeat(20)}b`],
])("%s", (_, text, shown) => {
  expect(strangersText(text)).toBe(shown);
});
