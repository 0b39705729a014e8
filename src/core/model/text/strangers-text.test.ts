import { expect, test } from "vitest";
import { showableText, strangersText } from "./strangers-text";

test.each([
  ["no text", null, ""],
  ["letters with the marks that languages put on them", "ซึ้ง שָׁלוֹם Việt", "ซึ้ง שָׁלוֹם Việt"],
  ["a name that is written backwards", "invoice\u202etxt.exe", "invoicetxt.exe"],
  ["more marks than any letter has", `a${"\u0301".repeat(60_000)}b`, `a${"\u0301".repeat(20)}b`],
  ["more tones than any thumb has", `👍${"🏿".repeat(9_000)}!`, `👍${"🏿".repeat(20)}!`],
  [
    "a joined word without end",
    "ب".repeat(1_050),
    `${"ب".repeat(100)}\u200a`.repeat(10) + "ب".repeat(50),
  ],
])("%s", (_, text, shown) => {
  expect(strangersText(text)).toBe(shown);
});

test.each([
  ["letters piled up for fun", `a${"\u0301".repeat(60)}`.repeat(9), true],
  ["a page without blanks", "ภาษาไทย".repeat(300), true],
  ["a letter that takes a browser minutes", `a${"\u0301".repeat(100_000)}`, false],
  ["a word that does", "ب".repeat(100_000), false],
])("a field shows %s as it is, or not", (_, text, isWhole) => {
  expect(showableText(text) === text).toBe(isWhole);
});
