import { expect, test } from "vitest";
import { looksLikeWordXml } from "./looks-like-word-xml";

test("knows Word's XML by a namespace in the first 4,000 bytes", () => {
  const word = `<w xmlns="http://schemas.microsoft.com/office/word/2003/wordml">`;
  const cut = Buffer.from(word + "é".repeat(4000)); // the prefix ends inside a character
  expect(looksLikeWordXml(cut)).toBe(true);
  expect(looksLikeWordXml(Buffer.from(`\ufeff${word}`, "utf16le"))).toBe(true);
  expect(looksLikeWordXml(Buffer.from(" ".repeat(4000) + word))).toBe(false);
  expect(looksLikeWordXml(Buffer.from("fffe0000", "hex"))).toBe(false);
});
