// Copies of a document in other formats, opened in LibreOffice: the same words in the same
// order, with the numbers of lists. It doesn't know flat packages and single-file pages.
// Then the other way: what LibreOffice writes in a format opens here.

import { readLegacyWord } from "../../src/conversions/documents/word-binary/read-legacy-word";
import { documentTextCopy } from "../../src/conversions/documents/text-copy/document-text-copy";
import {
  readDocumentFormat,
  writeDocumentFormat,
} from "../../src/conversions/documents/document-formats";
import { documentFormats } from "../../src/core/model/export-formats";
import { textOf } from "../../src/documents/model/references";
import type { Mark, RichDocument, RichDocumentNode } from "../../src/documents/model/rich-document";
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

const note = { type: "footnote", attrs: { text: "a note below" } } as const;
const link: Mark = { type: "link", attrs: { href: "https://example.org/" } };
const list = (type: "orderedList" | "bulletList") => ({
  type,
  content: [item(paragraph("first item")), item(paragraph("second item"))],
});

/** What people write. Numbers of lists and notes are no words of it. */
const texts: Record<string, RichDocument> = {
  letter: documentOf(paragraph("Dear Ms. Ünal,"), paragraph(), paragraph("Yours, Ada")),
  "a report with a table": plain,
  "a report with lists": documentOf(heading(1, "Lists"), list("orderedList"), list("bulletList")),
  "a report with a footnote": documentOf(paragraph("noted", note, " words")),
  "a report with a link": documentOf(paragraph("see ", text("the page", link), " there")),
  "a landscape page": {
    ...documentOf(paragraph("wide")),
    layout: { paper: "A4", landscape: true },
  },
};

/** The reasons for which a reader may refuse such a text. Any other one is a fault. */
const trueReasons: Record<string, RegExp> = {
  "a report with a table rtf": /^Offset RTF rows/, // LibreOffice indents its tables
  "a report with a footnote rtf": /objects, pictures or fields/,
  "a report with a link rtf": /objects, pictures or fields/, // it makes fields of links
};

const readers = {
  odt: (file: Uint8Array) => readDocumentFormat(file, "odt"),
  rtf: (file: Uint8Array) => readDocumentFormat(file, "rtf"),
  html: (file: Uint8Array) => readDocumentFormat(file, "html"),
  doc: readLegacyWord,
};

/** The words of each paragraph by itself. */
function blockWords(node: RichDocumentNode): string[] {
  const isText = node.type === "paragraph" || node.type === "heading";
  return isText ? (words(textOf(node)) ?? []) : (node.content ?? []).flatMap(blockWords);
}

/** A reader may leave notes out; web pages have them at the end. */
function hasSameWords(model: RichDocument, opened: RichDocument): boolean {
  const [wanted, found] = [model, opened].map(({ doc }) => blockWords(doc).join(" "));
  return found === wanted || /^noted1 words ?1a note below$/.test(found);
}

for (const [name, model] of Object.entries(texts)) {
  const file = await writeRichDocument(model);
  for (const [extension, read] of Object.entries(readers)) {
    let outcome: string;
    try {
      const { model: opened } = read(convertedByLibreOffice(file, "docx", extension));
      const document = opened as RichDocument;
      outcome = hasSameWords(model, document) ? "opens" : textOf(document.doc);
    } catch (error) {
      const { message } = error as Error;
      outcome = trueReasons[`${name} ${extension}`]?.test(message) ? "opens" : message;
    }
    check(`${name} of LibreOffice, as ${extension}`, outcome, "opens");
  }
}
