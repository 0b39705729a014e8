import { expect, test } from "vitest";
import type { BlockNode, InlineNode, Mark } from "../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  heading,
  item,
  paragraph,
  row,
  text,
} from "../../../documents/testing/documents";
import { readDocumentFormat, writeDocumentFormat } from "../document-formats";
import { documentLines } from "../testing/document-lines";
import { readRtfDocument } from "./read-rtf-document";
import { writeRtfDocument } from "./write-rtf-document";

const header = "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1{\\fonttbl{\\f0 Arial;}}";
const written = (...blocks: BlockNode[]) =>
  Buffer.from(writeRtfDocument(documentOf(...blocks))).toString("latin1");
const inBody = (...blocks: BlockNode[]) =>
  written(...blocks).slice(`${header}\\f0\\fs24\n`.length, -1);

const change = (type: "insertion" | "deletion", id: number): Mark => ({
  type,
  attrs: { id, author: "Ada", date: "2024-05-31T09:00:00Z" },
});

test("an empty document", () => {
  expect(written({ type: "paragraph" })).toBe(`${header}\\f0\\fs24\n\\pard {}\\par\n}`);
});

test.each<[(InlineNode | string)[], string]>([
  [["\\{é😀}"], "{\\\\\\{\\u233?\\u-10179?\\u-8704?\\}}"],
  [["a\tb\r\nc\rd\ne"], "{a\\tab b\\line c\\line d\\line e}"],
  [[text("a", { type: "italic" }, { type: "code" }, { type: "bold" })], "{\\i \\b a}"],
  [[text("9", change("deletion", 1)), text("12", change("insertion", 2)), " days"], "{12}{ days}"],
])("writes %j", (content, rtf) => {
  expect(inBody(paragraph(...content))).toBe(`\\pard {${rtf}}\\par\n`);
});

const letter = [
  heading(1, "Grüße"),
  paragraph(
    "one ",
    text("two", { type: "bold" }, { type: "superscript" }),
    { type: "hardBreak" },
    "3",
  ),
  { type: "pageBreak" },
  {
    type: "orderedList",
    attrs: { start: 3 },
    content: [
      item(paragraph("a"), { type: "bulletList", content: [item(paragraph("b"))] }, paragraph("c")),
      item({ type: "bulletList", content: [item(paragraph("d"))] }),
      item(),
    ],
  },
  { type: "blockquote", content: [paragraph("quoted")] },
  {
    type: "table",
    attrs: { wordTableGrid: [1000, 3000], wordTableWidth: { kind: "percent", value: 50 } },
    content: [
      row({ type: "tableHeader", attrs: { colspan: 2 }, content: [paragraph("wide")] }),
      row(cell("tall", { rowspan: 2 }), cell("e")),
      row(cell("f")),
    ],
  },
] satisfies BlockNode[];

test("a copy opens again with its text, lists and tables", async () => {
  const copy = await writeDocumentFormat(documentOf(...letter), "rtf");
  const { model, reason } = readDocumentFormat(copy, "rtf");
  const margins = 'wordCellMargins={"top":0,"right":0.5,"bottom":0,"left":0.5}';
  expect(documentLines(model)).toEqual([
    "[bold: Grüße]",
    "one [bold superscript: two]↵3",
    "(pageBreak)",
    "3. a",
    "  - b",
    "  c",
    "4. ",
    "  - d",
    "5. ",
    "quoted",
    '(table wordTableGrid=[1170,3510] wordTableWidth={"kind":"points","value":234} wordTableAutoFit=false wordTableBorderMode=single-black)',
    `| (header) {colspan=2 ${margins}} wide |`,
    `| {rowspan=2 ${margins}} tall | {${margins}} e |`,
    `| {${margins}} f |`,
    "",
  ]);
  expect(reason).toMatch(/^Converted RTF copy\. .* The original file is unchanged\.$/);
});

test("two tables don’t become one", () => {
  const tables = documentOf(table([paragraph("a")]), table([paragraph("b")]));
  const copy = readRtfDocument(writeRtfDocument(tables));
  expect(documentLines(copy).filter((line) => !line.startsWith("|"))).toEqual([
    expect.stringMatching("table"),
    "",
    expect.stringMatching("table"),
    "",
  ]);
});

test("a file that was cut anywhere is refused", () => {
  const file = writeRtfDocument(documentOf(...letter));
  for (let length = 0; length < file.length; length += 7)
    expect(() => readDocumentFormat(file.subarray(0, length), "rtf"), `${length}`).toThrow(/\.$/);
});

const nested = (depth: number): BlockNode => ({
  type: "bulletList",
  content: [item(paragraph("a"), ...(depth > 1 ? [nested(depth - 1)] : []))],
});
const lists = (count: number) =>
  Array.from({ length: count }, () => [nested(1), paragraph("")]).flat();
const table = (...rows: BlockNode[][]): BlockNode => ({
  type: "table",
  content: rows.map((cells) =>
    row(...cells.map((node) => ({ type: "tableCell" as const, content: [node] }))),
  ),
});
const note: InlineNode = { type: "footnote", attrs: { text: "n" } };
const tooManyLists =
  "RTF lists exceed the supported nine levels or 2,000 list definitions. The original is unchanged.";

test.each<[string, BlockNode[]]>([
  ["This RTF export supports text runs only; referenced objects", [paragraph(note)]],
  ["Nested RTF tables and structural cell content", [table([nested(1)])]],
  ["Pictures and referenced objects are not supported for RTF", [{ type: "horizontalRule" }]],
  [
    "RTF list items with block objects need a DOCX copy.",
    [{ type: "bulletList", content: [item(table([paragraph("a")]))] }],
  ],
  [tooManyLists, [nested(10)]],
  [tooManyLists, lists(2_001)],
  [
    "RTF export cannot preserve a hidden column grid yet.",
    [{ type: "table", content: [row(cell("a"), cell("b", { colspan: 2 }))] }],
  ],
  [
    "Different cell margins within one RTF row are not supported yet.",
    [{ type: "table", content: [row(cell("a"), cell("b", { wordCellMargins: { top: 1 } }))] }],
  ],
])("refuses: %s", (sentence, blocks) => {
  expect(() => written(...blocks)).toThrow(sentence);
});

test("lists may have nine levels, and there may be 2,000 of them", () => {
  expect(written(nested(9))).toContain("\\ls9\\ilvl8\\li6480");
  expect(written(...lists(2_000))).toContain("\\ls2000");
});
