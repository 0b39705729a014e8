import { expect, test } from "vitest";
import { plainTextHtml } from "./plain-text-html";

const fatha = "\u064e";
const piece = (text: string) => `<span style="display:inline-block">${text}</span>`;

test.each([
  ["a usual text", "a < b é", "a &lt; b é"],
  [
    "many accents",
    `<e${"\u0301".repeat(250)}>`,
    `&lt;e${piece("\u0301".repeat(200))}${piece("\u0301".repeat(50))}&gt;`,
  ],
  [
    "many accents in an endless word, each once",
    `${"ب".repeat(900)}${fatha.repeat(150)}`,
    `${piece("ب".repeat(200)).repeat(4)}${piece("ب".repeat(100) + fatha.repeat(100))}${piece(fatha.repeat(50))}`,
  ],
])("%s", (_, text, html) => {
  expect(plainTextHtml(text)).toBe(html);
});
