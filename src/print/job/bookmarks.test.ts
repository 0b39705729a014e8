import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test } from "vitest";
import type { BlockNode } from "../../documents/model/rich-document";
import { documentOf, text } from "../../documents/testing/documents";
import { createPrintDocument } from "../page/create-print-document";
import { printPdf } from "../testing/printed-pages";

test("the headings of a document are the bookmarks of its PDF", async () => {
  const heading = (level: 1 | 2, title: string): BlockNode => ({
    type: "heading",
    attrs: { level },
    content: [text(title)],
  });
  const model = documentOf(heading(1, "Lake"), heading(2, "Ice"), heading(1, "Skates"));
  const { pdf } = await printPdf(createPrintDocument(model));
  const bookmarks = await (await getDocument({ data: new Uint8Array(pdf) }).promise).getOutline();
  expect(bookmarks).toMatchObject([
    { title: "Lake", items: [{ title: "Ice" }] },
    { title: "Skates", items: [] },
  ]);
});
