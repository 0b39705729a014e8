import { expect, test } from "vitest";
import type { BlockNode, Mark, RichDocument } from "../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  everything,
  heading,
  item,
  paragraph,
  row,
  text,
} from "../../../documents/testing/documents";
import { documentTextCopy } from "./document-text-copy";
import { writeText } from "./write-text";

const ordered = (start: number, ...content: ReturnType<typeof item>[]): BlockNode => ({
  type: "orderedList",
  attrs: { start },
  content,
});
const bullets = (...content: ReturnType<typeof item>[]): BlockNode => ({
  type: "bulletList",
  content,
});
const table = (...content: ReturnType<typeof row>[]): BlockNode => ({ type: "table", content });
const change = (type: "insertion" | "deletion"): Mark => ({
  type,
  attrs: { id: 1, author: "Ada", date: "2024-05-31T09:00:00Z" },
});

test.each<[string, BlockNode[], string]>([
  ["an empty paragraph", [{ type: "paragraph" }], "\r"],
  ["line ends inside a text", [paragraph("a\r\nb\nc\rd", { type: "hardBreak" })], "a\vb\vc\vd\v\r"],
  [
    "numbers from the first one on",
    [
      ordered(
        3,
        item(paragraph("a"), paragraph("more")),
        item(table(row(cell("b"), cell("c")))),
        item(),
      ),
    ],
    "3. a\r  more\r4.\r  b\tc\r5.\r",
  ],
  [
    "lists in lists",
    [
      ordered(1, item(paragraph("a"), bullets(item(paragraph("b"))))),
      bullets(item(bullets(item(paragraph("c"))))),
    ],
    "1. a\r  • b\r•\r  • c\r",
  ],
  [
    "several paragraphs in a cell",
    [table(row({ type: "tableCell", content: [paragraph("a"), paragraph("b")] }, cell("c")))],
    "a\vb\tc\r",
  ],
  [
    "rules, quotes and page breaks",
    [
      { type: "blockquote", content: [paragraph("a"), { type: "horizontalRule" }] },
      { type: "pageBreak" },
    ],
    "  a\r  —\r\f\r",
  ],
  [
    "contents without their deeper levels",
    [
      { type: "tableOfContents", attrs: { levels: 2 } },
      heading(1, "a"),
      heading(2, "b", { type: "hardBreak" }, "c"),
      heading(3, "d"),
    ],
    "Contents\ra\r  b\vc\ra\rb\vc\rd\r",
  ],
  [
    "tracked changes as if they were accepted",
    [paragraph(text("9", change("deletion")), text("12", change("insertion")), " days")],
    "12 days\r",
  ],
  [
    "notes with the numbers of their list",
    [
      paragraph(
        "a",
        { type: "endnote", attrs: { text: "x\ny" } },
        { type: "footnote", attrs: { text: "z" } },
      ),
      { type: "bibliography" },
    ],
    "a[E1][1]\rReferences\rFootnotes\r[1] z\rEndnotes\r[E1] x\vy\r",
  ],
])("writes %s", (_, content, expected) => {
  expect(documentTextCopy(documentOf(...content))).toBe(expected);
});

test("names each source once", () => {
  expect(documentTextCopy(everything)).toContain("(Curie, 1911)(Noether, 1918)(Curie, 1911)\r");
  expect(documentTextCopy(everything)).toContain(
    "References\rCurie (1911). Radioactivity. Gauthier.\rNoether (1918). Invariants.\r",
  );
});

test("holds its limit to the character", () => {
  const long = (length: number): RichDocument => documentOf(paragraph("a".repeat(length)));
  expect(documentTextCopy(long(99_999))).toHaveLength(100_000);
  expect(() => documentTextCopy(long(100_000))).toThrow(
    "Export a text copy with up to 100,000 characters, including paragraph breaks.",
  );
  expect(() => documentTextCopy(long(3), { maxCharacters: 3 })).toThrow("up to 3 characters");
  expect(() => documentTextCopy(long(1), { maxCharacters: 4_194_305 })).toThrow(
    "Invalid text-copy limit.",
  );
});

test.each<[string, BlockNode[], string]>([
  ["an empty paragraph", [{ type: "paragraph" }], ""],
  [
    "breaks of all kinds",
    [
      paragraph("é", { type: "hardBreak" }, "b"),
      { type: "pageBreak" },
      table(row(cell("c"), cell("d"))),
    ],
    "é\r\nb\r\n\f\r\nc\td",
  ],
])("a text file holds %s", (_, content, expected) => {
  expect(Buffer.from(writeText(documentOf(...content))).toString()).toBe(expected);
});
