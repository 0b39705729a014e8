/*
 * Decodes a few bytes per code page, then checks the failures.
 */
import { expect, test } from "vitest";
import { officeTextDecoder } from "./office-text-decoder";

// Latin-1 goes by windows-1252, so 0x9f is a letter; 0x81, which has no character there, comes out
// as U+0081.
test.each([
  ["windows-1252", [0x80, 0x81, 0xe9], "€\u0081é"],
  ["latin1", [0x9f], "Ÿ"],
  ["euc-kr", [0xb0, 0xa1], "가"],
  ["gbk", [0xa2, 0xe3], "€"],
  ["shift_jis", [0x1a, 0x82, 0xa0], "\u001aあ"],
])("%s", (label, bytes, text) => {
  expect(officeTextDecoder(label).decode(Uint8Array.from(bytes))).toBe(text);
});

test("refuses malformed bytes and unknown names", () => {
  expect(() => officeTextDecoder("euc-kr").decode(Uint8Array.of(0x80))).toThrow();
  expect(() => officeTextDecoder("ebcdic")).toThrow();
});
