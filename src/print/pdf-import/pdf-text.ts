// The text of a PDF: its lines, page by page, and the document that they become. The
// program that reads PDF files checks its answer here, and the importer checks it again.

import { utf8Length } from "../../core/model/text/text-length";
import type { FullLayout } from "../../documents/model/layout";
import type { BlockNode, RichDocument } from "../../documents/model/rich-document";
import { pdfError } from "./pdf-error";
import { pdfLimits } from "./pdf-limits";

export type PdfText = {
  version: 1;
  pages: string[][]; // lines
};

export const longestLine = 100_000; // characters

/** What no document can hold. Tabs and line ends they can. */
export const unreadable = /[\0-\x08\x0B\x0C\x0E-\x1F\uFFFE\uFFFF\p{Surrogate}]/u;

/** Gives a copy of a valid text. */
export function validatePdfText(value: unknown): PdfText {
  const { version, pages } = (value ?? {}) as Partial<PdfText>;
  if (version !== 1 || !isListUpTo(pdfLimits.pages, pages) || pages.length === 0)
    throw pdfError("PDF_LIMIT");
  let text = 0;
  let lines = 0;
  for (const page of pages) {
    if (!isListUpTo(pdfLimits.lines, page)) throw pdfError("PDF_LIMIT");
    for (const line of page) {
      if (typeof line !== "string" || line.length > longestLine || unreadable.test(line))
        throw pdfError("PDF_INVALID");
      text += utf8Length(line);
      lines += 1;
      if (text > pdfLimits.text || lines > pdfLimits.lines) throw pdfError("PDF_LIMIT");
    }
  }
  if (!pages.some((page) => page.some((line) => line.trim()))) throw pdfError("PDF_EMPTY");
  return { version, pages: pages.map((page) => [...page]) };
}

function isListUpTo(most: number, value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length <= most;
}

/** A paragraph for each line, and a new page where the PDF has one. */
export function pdfTextModel(value: unknown, layout: object): RichDocument {
  const content = validatePdfText(value).pages.flatMap((lines, page): BlockNode[] => [
    ...(page > 0 ? [{ type: "pageBreak" } as const] : []),
    ...lines.map(paragraphOf),
  ]);
  return { kind: "document", doc: { type: "doc", content }, layout: layout as FullLayout };
}

function paragraphOf(line: string): BlockNode {
  return line
    ? { type: "paragraph", content: [{ type: "text", text: line }] }
    : { type: "paragraph" };
}
