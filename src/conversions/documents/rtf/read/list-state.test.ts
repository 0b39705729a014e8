import { expect, test } from "vitest";
import { documentLines } from "../../testing/document-lines";
import { readRtfDocument } from "../read-rtf-document";

const numbers = (level: number, more = "") =>
  `{\\listlevel\\levelnfc0${more}{\\leveltext\\'02\\'0${level}.;}{\\levelnumbers\\'01;}}`;
const bullets = "{\\listlevel\\levelnfc23{\\leveltext\\'01\\u8226 ?;}{\\levelnumbers;}}";
const symbols = bullets.replace("8226", "61623"); // as Word writes it
const rings = bullets.replace("8226", "9702"); // of deeper levels

const none = "{\\listlevel\\levelnfc255{\\leveltext\\'00;}{\\levelnumbers;}}";

/** List 1 has numbers, then bullets; list 2 is another one of the same kind. Headings use list 5. */
const definitions = `{\\list${numbers(0)}${bullets}\\listid7}{\\list${symbols}${rings}\\listid8}{\\list${none}\\listid9}`;
const overrides =
  "{\\listoverride\\listid7\\listoverridecount0\\ls1}{\\listoverride\\listid8\\ls2}{\\listoverride\\listid9\\ls5}";
const tables = (lists: string, named: string) =>
  `{\\*\\listtable${lists}}{\\*\\listoverridetable${named}}`;

const read = (body: string, lists = tables(definitions, overrides)) =>
  documentLines(readRtfDocument(Buffer.from(`{\\rtf1 ${lists}${body}}`, "latin1")));

const paragraph = (format: string, text: string) => `\\pard${format} ${text}\\par`;
const first = (text: string) => paragraph("\\ls1\\ilvl0", `{\\listtext 1.}${text}`);
const below = (text: string) => paragraph("\\ls1\\ilvl1", text);

test.each<[string, string, string[]]>([
  ["nested", first("a") + below("b") + first("c"), ["1. a", "  - b", "2. c"]],
  [
    "with another bullet on each level",
    paragraph("\\ls2", "a") + paragraph("\\ls2\\ilvl1", "b"),
    ["- a", "  - b"],
  ],
  [
    "interrupted, and then going on",
    first("a") + paragraph("", "b") + first("c"),
    ["1. a", "b", "2. c"],
  ],
  [
    "with a second paragraph at the indent of its text",
    first("a") + paragraph("\\ls0\\li720\\fi0", "b") + paragraph("\\ls0\\li700", "c"),
    ["1. a", "  b", "c"],
  ],
  ["without the last text, which no \\par ends", `${first("a")}\\pard\\ls1 b`, ["1. a", "b"]],
  [
    "but for headings, whose level has no number",
    `${first("a")}${paragraph("\\ls5", "Heading")}`,
    ["1. a", "Heading"],
  ],
  ["marked by the state at the paragraph's end", `{\\ls1 a\\par}b\\ls2\\par`, ["1. a", "- b"]],
])("lists are read %s", (_, body, lines) => {
  expect(read(body)).toEqual(lines);
});

test("lists of one definition go on counting, and a start counts once", () => {
  const named =
    "{\\listoverride\\listid7\\ls1}{\\listoverride\\listid7\\listoverridecount1{\\lfolevel\\listoverridestartat\\levelstartat5}\\ls2}{\\listoverride\\listid7\\ls3}";
  const body = [1, 2, 2, 3, 2].map((ls) => paragraph(`\\ls${ls}`, "a")).join("");
  const lines = ["1. a", "5. a", "6. a", "7. a", "8. a"];
  expect(read(body, tables(definitions, named))).toEqual(lines);
});

test("each cell has lists of its own", () => {
  const cell = "\\pard\\intbl\\ls1 a\\par\\ls1 b\\cell";
  expect(read(`\\trowd\\cellx100\\cellx200${cell}${cell}\\row`)[1]).toMatch(
    /1\. a \/ 2\. b \|.* 3\. a \/ 4\. b \|/,
  );
});

const unusual = `{\\list{\\listlevel\\levelnfc4{\\leveltext\\'02\\'00.;}{\\levelnumbers\\'01;}}\\listid7}`;

test.each<[string, string, string]>([
  [
    "label or number style is outside the supported decimal and bullet subset",
    tables(unusual, "{\\listoverride\\listid7\\ls1}"),
    first("a"),
  ],
  ["starts with an orphaned nested level", tables(definitions, overrides), below("a")],
  [
    "continuation has no preceding item",
    tables(definitions, overrides),
    paragraph("\\ls0\\li720", "a"),
  ],
  [
    "uses an unsupported or missing numbering override",
    tables(definitions, overrides),
    paragraph("\\ls3", "a"),
  ],
  ["tables must occur once before document text", "a", tables(definitions, overrides)],
  ["definition is missing or duplicated", tables("{\\list\\listid7}", ""), ""],
  ["override is missing, duplicated or refers to no definition", tables("", overrides), ""],
  [
    "override level count differs from its definition",
    tables(definitions, "{\\listoverride\\listid7\\listoverridecount2\\ls1}"),
    "",
  ],
  [
    "has more than nine levels or lacks a definition",
    tables(`{\\list${bullets.repeat(10)}}`, ""),
    "",
  ],
  ["legacy numbering needs conversion in the source application", "", "{\\*\\pn}"],
  ["parameter exceeds its limit", "", "\\ilvl9"],
])("refuses a list whose table or paragraph is wrong: %s", (reason, lists, body) => {
  expect(() => read(body, lists)).toThrow(`RTF list ${reason}. The original is unchanged.`);
});

test("an unusual label matters only where it is used", () => {
  expect(read("a", tables(unusual, ""))).toEqual(["a"]);
});
