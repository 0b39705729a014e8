import { expect, test } from "vitest";
import { wordsOf } from "./words";

test.each([
  ["Don’t say “it's the boys' room”.", ["Don’t", "say", "it's", "the", "boys", "room"]],
  ["a well-known Haupt- und Nebenfach", ["well-", "known", "Haupt-", "und", "Nebenfach"]],
  ["Rech\u00adnung", ["Rechnung"]], // the soft hyphen is for the end of a line
  ['צה"ל אמר: "שלום"', ['צה"ל', "אמר", "שלום"]],
  ["and/or, end—start, so...what", ["and", "or", "end", "start", "so", "what"]],
  ["see www.wrold.example, ada@wrold.example or (https://wrold.example/pathh)", ["see", "or"]],
  ["the file notse.txt in /home/adda and C:\\Temmp", ["the", "file", "in", "and"]],
  ["10kg of AB12x on the 3rd, is_opne #wrold", ["of", "on", "the"]],
  ["NASA sent PDFs by getElementById, says O'Neill", ["sent", "by", "says", "O'Neill"]],
])("%s", (text, expected) => {
  expect(wordsOf(text).map((word) => word.text)).toEqual(expected);
});
