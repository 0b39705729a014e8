import { expect, test } from "vitest";
import { documentOf, paragraph, text } from "../testing/documents";
import { sameDocument } from "./canonical";
import { documentLayout } from "./layout";
import type { BlockNode, RichDocument } from "./rich-document";

const bold = { type: "bold" } as const;
const red = { type: "textStyle", attrs: { color: "#ff0000" } } as const;

/** Editors add attributes of their own, which the types of the model don't know. */
const withAttributes = (type: string, attrs: object, ...content: unknown[]) =>
  ({ type, attrs, content }) as unknown as BlockNode;

const item = (...content: BlockNode[]) => ({ type: "listItem", content }) as const;

test.each<[string, BlockNode[], BlockNode[]]>([
  ["runs of equal marks joined", [paragraph("a", "b")], [paragraph("ab")]],
  ["an empty run dropped", [paragraph("a", text("", bold))], [paragraph("a")]],
  [
    "a line end in text as a break",
    [paragraph(text("a\r\nb", bold))],
    [paragraph(text("a", bold), { type: "hardBreak", marks: [bold] }, text("b", bold))],
  ],
  [
    "marks in another order, with empty attributes",
    [paragraph(text("a", bold, red))],
    [
      paragraph(
        text("a", { ...red, attrs: { ...red.attrs, fontSize: null, fontFamily: "" } }, bold),
      ),
    ],
  ],
  [
    "the defaults of a paragraph filled in",
    [paragraph("a")],
    [withAttributes("paragraph", { textAlign: null, lineHeight: 1.15, keepNext: null }, text("a"))],
  ],
  [
    "a line rule said as a number of lines",
    [withAttributes("heading", { level: 1, lineRule: "double" })],
    [withAttributes("heading", { level: 1, lineHeight: 2, lineRule: null })],
  ],
  [
    "the toolkit's own attributes",
    [{ type: "orderedList", content: [item(paragraph("a"))] }],
    [withAttributes("orderedList", { start: 1, type: null }, item(paragraph("a")))],
  ],
  [
    "an empty item held open by a paragraph",
    [{ type: "bulletList", content: [item()] }],
    [{ type: "bulletList", content: [item(paragraph())] }],
  ],
])("no difference: %s", (_, before, after) => {
  expect(sameDocument(documentOf(...before), documentOf(...after))).toBe(true);
});

test.each<[string, BlockNode[], BlockNode[]]>([
  ["a letter", [paragraph("a")], [paragraph("b")]],
  ["a mark on part of the text", [paragraph("ab")], [paragraph(text("a", bold), "b")]],
  ["a paragraph more", [paragraph("a")], [paragraph("a"), paragraph()]],
  ["another alignment", [paragraph("a")], [{ ...paragraph("a"), attrs: { textAlign: "right" } }]],
  [
    "another line rule of the same number",
    [{ type: "paragraph", attrs: { lineRule: "exact", lineSpacing: 14 } }],
    [{ type: "paragraph", attrs: { lineRule: "atLeast", lineSpacing: 14 } }],
  ],
])("a difference: %s", (_, before, after) => {
  expect(sameDocument(documentOf(...before), documentOf(...after))).toBe(false);
});

test("layout and review count with their defaults", () => {
  const plain = documentOf(paragraph("a"));
  const filled: RichDocument = {
    ...plain,
    doc: { ...plain.doc, attrs: { pageLayout: documentLayout(), review: null } },
    layout: { ...documentLayout(), columns: 1 },
    review: { enabled: false, author: "User", comments: [] },
  };
  expect(sameDocument(plain, filled)).toBe(true);
  expect(sameDocument(plain, { ...plain, layout: { landscape: true } })).toBe(false);
  expect(sameDocument(plain, { ...plain, review: { enabled: true } })).toBe(false);
});
