import { expect, test } from "vitest";
import { documentLines } from "../testing/document-lines";
import { readRtfDocument } from "./read-rtf-document";

const mebibyte = 1024 * 1024;

const open = (file: string) => documentLines(readRtfDocument(Buffer.from(file, "latin1")));
const read = (body: string) => open(`{\\rtf1 ${body}}`);

test.each<[string, string[]]>([
  ["", [""]],
  ["a\\par\\par b", ["a", "", "b"]],
  ["a\\\r\nb\\\nc", ["a", "b", "c"]], // some editors end every paragraph like this
  ["a\\sect\\sect b\\column c", ["a", "b", "c"]],
  ["a\\page\\page b", ["a", "(pageBreak)", "(pageBreak)", "b"]],
  ["a\nb\\line c\\tab d\\~e\\_f\\emspace g\\rquote", ["ab↵c\td\u00a0e\u2011f\u2003g’"]],
  [
    "{\\b a}{\\b b}\\i c\\b d\\b0 e\\plain f",
    ["[bold: ab][italic: c][bold italic: d][italic: e]f"],
  ],
  ["\\super a\\sub b\\nosupersub c", ["[superscript: a][subscript: b]c"]],
  // Behind a numbered character stands another for programs that can't read it.
  ["\\u8226?a{\\uc0\\u-10179\\u-8704 b}", ["•a😀b"]],
  ["\\uc2\\u233\\'c3\\'a9\\u233\\b\\{\\u233 xyz", ["éééz"]],
  // Not the text of the body:
  ["a{\\footnote b}{\\headerf c}{\\*\\unknown d{\\b e}}{\\xe f}{\\*\\cs1 g}", ["ag"]],
  ["{\\deleted 9\\line\\u233?}{\\revised 12} days{\\deleted\\par}.", ["12 days."]],
  ["Price 10 {\\v (our cost 4\\'a0\\u233?)\\v0 }euros", ["Price 10 euros"]],
  ["a\\'00b\\u11?c", ["abc"]], // no document can hold control characters
])("reads %s", (body, lines) => {
  expect(read(body)).toEqual(lines);
});

test("the notice names hidden text and tracked changes", () => {
  const warning = (body: string) => readRtfDocument(Buffer.from(`{\\rtf1 ${body}}`)).warning;
  expect(warning("a{\\v \\par}")).toBeUndefined();
  expect(warning("a{\\v b}{\\*\\footnote c}")).toBe("Hidden text was left out.");
  expect(warning("9 {\\deleted days}{\\revised weeks}")).toMatch(
    /^Tracked changes are shown as if/,
  );
});

test.each([
  ["Russian", "\\fcharset204", "\\'c4\\'e0", "Да"],
  ["Greek, named by its code page", "\\fcharset0\\cpg1253", "\\'c1\xe1", "Αα"],
  ["Japanese, half of a letter plain", "\\fcharset128", "\\'93\\'fa\\'83A\x94\\\\", "日ア能"],
  ["Korean", "\\fcharset129", "\\'b0\\'a1", "가"],
  ["Chinese, simplified and divided by a line end", "\\fcharset134", "\\'d6\n\\'d0", "中"],
  ["Chinese, traditional", "\\fcharset136", "\\'a4\\'a4", "中"],
  ["Mac", "\\fcharset77", "\\'8e", "é"],
])("%s text is read in the code page of its font", (_, font, text, expected) => {
  const fonts = `{\\fonttbl{\\f0 A;}{\\f7${font}{\\*\\falt B};}}`;
  expect(read(`${fonts}\\'e9{\\f7 ${text}}\\'e9`)).toEqual([`é${expected}é`]);
});

test("the document's code page holds where a font has none", () => {
  expect(read("{\\fonttbl{\\f0\\fcharset1 A;}{\\f1 B;}}{\\ansicpg1251}\\f1\\'c4")).toEqual(["Д"]);
  expect(read("\\mac\\deff3{\\fonttbl{\\f3\\fcharset0 A;}}\\'e9{\\f1\\'8e}")).toEqual(["éé"]);
});

const unknownPage =
  "This RTF font character set or code page is not implemented yet. The original is unchanged.";
const unsafe =
  "This RTF contains objects, pictures or fields that cannot be imported safely. The original is unchanged.";
const fallback =
  "Incomplete RTF Unicode fallback before a group boundary. The original is unchanged.";

test.each([
  ["{\\rtf10 a}", "Invalid or oversized RTF document."],
  ["{\\rtf1 a}\0", "Unexpected data after the RTF document."],
  ["{\\rtf1 a", "Incomplete RTF document or table."],
  ["{\\rtf1 a\\", "Incomplete RTF escape."],
  ["{\\rtf1 a\\'g0}", "Invalid RTF hexadecimal escape."],
  ["{\\rtf1\\b1a}", "Invalid RTF control parameter."],
  ["{\\rtf1\\u8226}", fallback],
  ["{\\rtf1{\\*\\a{\\PICT}}}", unsafe],
  ["{\\rtf1\\u8226\\field}", unsafe], // where a fallback is due
  ["{\\rtf1{\\* a}}", "Invalid RTF optional control."],
  ["{\\rtf1 a{\\fonttbl}}", "RTF font tables must precede document text."],
  ["{\\rtf1{\\fonttbl\\fcharset0}}", "Invalid RTF font encoding."],
  ["{\\rtf1\\pc a}", unknownPage],
  ["{\\rtf1\\ansicpg1251{\\fonttbl{\\f0\\fcharset1 A;}}a}", unknownPage],
  [
    "{\\rtf1{\\fonttbl{\\f0\\fcharset128 A;}}\\'93\\b\\'fa}",
    "Invalid RTF encoded text. The original is unchanged.",
  ],
])("refuses %j", (file, sentence) => {
  expect(() => open(file)).toThrow(sentence);
});

const largestFile = 10 * mebibyte;

test.each<[string, number, string, (count: number) => string]>([
  [
    "bytes",
    largestFile,
    "Invalid or oversized RTF document.",
    (count) => `{\\rtf1{\\info ${"a".repeat(count - 15)}}}`,
  ],
  [
    "steps",
    300_000,
    "RTF has too many controls or text segments.",
    (count) => `{\\rtf1${"\\b".repeat(count - 3)}}`,
  ],
  [
    "groups",
    64,
    "RTF groups are too deeply nested.",
    (count) => `{\\rtf1${"{".repeat(count - 1)}${"}".repeat(count)}`,
  ],
  [
    "fonts",
    4_096,
    "RTF has too many fonts.",
    (count) => `{\\rtf1{\\fonttbl${Array.from({ length: count }, (_, i) => `\\f${i}`).join("")}}}`,
  ],
  [
    "bytes of encoded text",
    4 * mebibyte,
    "RTF encoded text exceeds 4 MiB.",
    (count) => `{\\rtf1 ${"a".repeat(count)}}`,
  ],
  [
    "characters",
    4 * mebibyte,
    "RTF editable text exceeds 4 MiB.",
    (count) => `{\\rtf1 ${"a".repeat(count - 2)}\\b b\\b0 c}`,
  ],
])("reads as many %s as allowed: %d", (_, most, sentence, make) => {
  open(make(most));
  expect(() => open(make(most + 1))).toThrow(sentence);
});

test("letters of any script cost no steps of their own", () => {
  const letters = 400_000;
  expect(read("\\u1078?\\'e9\\{".repeat(letters))[0]).toHaveLength(3 * letters);
});
