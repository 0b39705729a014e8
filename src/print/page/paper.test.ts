// How text and tables stand on paper, as another program reads them from the PDF.

import { expect, test } from "vitest";
import type { BlockNode, RichDocument } from "../../documents/model/rich-document";
import { cell, documentOf, item, paragraph, row, styled } from "../../documents/testing/documents";
import type { PrintedPage } from "../testing/printed-pages";
import { sharedPrinter } from "../testing/shared-printer";

const { printedPages } = sharedPrinter();

test("a table wider than the paper makes nothing smaller", async () => {
  const table: BlockNode = {
    type: "table",
    attrs: { wordTableWidth: { kind: "points", value: 1_400 } },
    content: [row(cell("left"), cell("out of sight"))],
  };
  const [page] = await printedPages(documentOf(paragraph("text"), table));
  const sizes = new Map(page!.items.map(({ text, size }) => [text, Math.round(size)]));
  expect([sizes.get("text"), sizes.get("left")]).toEqual([12, 12]);
  expect(page!.items.find(({ text }) => text === "text")!.x).toBeCloseTo(72, 0);
});

test("the indentation of a list item counts from the margin, and its mark goes along", async () => {
  const list = (...content: BlockNode[]): BlockNode => ({
    type: "bulletList",
    content: [item(...content)],
  });
  const own = styled({ indentLeft: 90, indentFirst: -18 }, "own");
  const [page] = await printedPages(documentOf(list(paragraph("usual"), list(own))));
  const margin = 72;
  const places = page!.items.map(({ text, x }) => [text.trim(), Math.round(x) - margin]);
  expect(places.filter(([text]) => text)).toEqual([
    ["•", 18],
    ["usual", 36],
    ["•", 72],
    ["own", 90],
  ]);
});

test("lists that plain texts set with tabs stay in their columns", async () => {
  const text = "1234567\tend\n123\tend\n12345678end";
  const [page] = await printedPages({ kind: "text", text });
  const ends = page!.items.map(({ text, x, width }) => text.endsWith("end") && x + width);
  const [first, ...others] = ends.filter((end) => end !== false);
  expect(others).toEqual([first, first].map((end) => expect.closeTo(end!, 0)));
});

test("in columns every break begins a page, and columns are equally long", async () => {
  const lines = (name: string, count: number) =>
    Array.from({ length: count }, (_, i) => paragraph(`${name}${i}`));
  const items = lines("item", 6).map((line) => item(line));
  const document: RichDocument = {
    ...documentOf(
      ...lines("a", 6),
      { type: "pageBreak" },
      ...lines("b", 4),
      { type: "bulletList", content: items },
      styled({ pageBreakBefore: true }, "c0"),
      paragraph("c1", { type: "endnote", attrs: { text: "endnote" } }),
    ),
    layout: { columns: 2 },
  };
  const pages = await printedPages(document);
  expect(pages.map(columnsOf)).toEqual([
    [3, 3],
    [5, 5],
    [1, 1],
    [2, 0], // a heading stays with its text
  ]);
});

/** How many texts begin in each half of the page, but for marks. */
function columnsOf({ items, width }: PrintedPage): number[] {
  const texts = items.filter(({ text }) => /^\w{2,}/.test(text) || text.startsWith("1. "));
  const left = texts.filter(({ x }) => x < width / 2).length;
  return [left, texts.length - left];
}
