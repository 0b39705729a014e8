// Copies of a document in other formats, opened in LibreOffice: the same words in the same
// order, with the numbers of lists. It doesn't know flat packages and single-file pages.
// Then the other way: what LibreOffice writes in a format opens here.

import { documentTextCopy } from "../../src/conversions/documents/text-copy/document-text-copy";
import {
  readDocumentFormat,
  writeDocumentFormat,
} from "../../src/conversions/documents/document-formats";
import { documentFormats } from "../../src/core/model/export-formats";
import type { Mark, RichDocument } from "../../src/documents/model/rich-document";
import {
  cell,
  documentOf,
  heading,
  item,
  paragraph,
  row,
  text,
} from "../../src/documents/testing/documents";
import { writeRichDocument } from "../../src/documents/word/write-document";
import { check } from "./lib/check";
import { convertedByLibreOffice } from "./lib/other-programs";

const change = (type: "insertion" | "deletion"): Mark => ({
  type,
  attrs: { id: type === "insertion" ? 1 : 2, author: "Ada", date: "2024-05-31T09:00:00Z" },
});

const plain = documentOf(
  heading(1, "Grüße & more"),
  paragraph("one ", text("two", { type: "bold" }), { type: "hardBreak" }, "three 日本"),
  {
    type: "table",
    attrs: { wordTableGrid: [3000, 3000, 3000] },
    content: [row(cell("A", { rowspan: 2 }), cell("B", { colspan: 2 })), row(cell("C"), cell("D"))],
  },
  paragraph("end"),
);

const letter: RichDocument = {
  ...documentOf(
    ...plain.doc.content!,
    {
      type: "orderedList",
      attrs: { start: 3 },
      content: [
        item(paragraph("third"), {
          type: "bulletList",
          content: [item(paragraph("below it"))],
        }),
        item(paragraph("fourth")),
      ],
    },
    paragraph(text("a link", { type: "link", attrs: { href: "https://example.org/" } })),
  ),
  layout: { columns: 2 },
};

const reviewed: RichDocument = {
  ...letter,
  doc: {
    ...letter.doc,
    content: [
      paragraph(text("9", change("deletion")), text("12", change("insertion")), " days"),
      ...letter.doc.content!,
    ],
  },
};

/** OpenDocument copies have no list labels. */
const withoutLists: RichDocument = {
  ...reviewed,
  doc: {
    ...reviewed.doc,
    content: [
      ...reviewed.doc.content!.filter(({ type }) => type !== "orderedList"),
      { type: "codeBlock", content: [text("if (a)\n  b();")] },
    ],
  },
};

const copies: Record<string, RichDocument> = {
  doc: reviewed,
  dot: reviewed,
  txt: reviewed,
  rtf: reviewed,
  odt: withoutLists,
  html: letter,
  strictdocx: letter,
  strictdotx: letter,
  wordxml: plain,
};

const words = (shown: string) => shown.match(/[\p{L}\p{N}]+/gu);

for (const [format, model] of Object.entries(copies)) {
  const { name, extension } = documentFormats.get(format)!;
  const copy = await writeDocumentFormat(model, format);
  const shown = convertedByLibreOffice(copy, extension, "txt").toString("utf8");
  check(`LibreOffice reads “${name}”`, words(shown), words(documentTextCopy(model)));
}

/**
 * LibreOffice indents its tables, which the readers refuse, and makes fields of links in RTF.
 */
const plainText = documentOf(
  ...reviewed.doc.content!.filter(({ type }) => type !== "table").slice(0, -1),
);
const linkedText = documentOf(...withoutLists.doc.content!.filter(({ type }) => type !== "table"));

/** By extension, what a file of LibreOffice may hold to be opened here. */
const foreign: Record<string, RichDocument> = { rtf: plainText, odt: linkedText };

for (const [extension, model] of Object.entries(foreign)) {
  const file = convertedByLibreOffice(await writeRichDocument(model), "docx", extension);
  const opened = readDocumentFormat(file, extension).model;
  check(
    `opens LibreOffice’s ${extension} files`,
    words(documentTextCopy(opened)),
    words(documentTextCopy(model)),
  );
}
