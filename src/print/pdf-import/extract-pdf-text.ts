// Reads the lines of a PDF. The file comes from strangers, so everything that is counted
// here is counted before more of it is read.

/// <reference path="./pdf-library.d.ts" />
import type * as PdfLibrary from "pdfjs-dist/legacy/build/pdf.mjs";
import type { TextItem } from "pdfjs-dist/types/src/display/api";
import { PdfError, pdfError } from "./pdf-error";
import { pdfLimits } from "./pdf-limits";
import { longestLine, unreadable, validatePdfText, type PdfText } from "./pdf-text";

type PdfTextOptions = {
  /** The folder of the tables for Chinese, Japanese and Korean fonts, with its last slash. */
  characterMaps: string;
};

type Item = Pick<TextItem, "str" | "transform" | "width" | "height" | "hasEOL">;

/** Fonts without a letter put such characters in its place. */
const eachUnreadable = new RegExp(unreadable, "gu");

const headerEnd = 1024; // bytes, within which "%PDF-" stands

export async function extractPdfText(
  bytes: Uint8Array,
  { characterMaps }: PdfTextOptions,
): Promise<PdfText> {
  if (!(bytes instanceof Uint8Array) || bytes.length === 0 || bytes.length > pdfLimits.input)
    throw pdfError("PDF_LIMIT");
  if (!Buffer.from(bytes.subarray(0, headerEnd)).includes("%PDF-")) throw pdfError("PDF_INVALID");

  let task: PdfLibrary.PDFDocumentLoadingTask | undefined;
  try {
    const { getDocument } = await loadLibrary();
    task = getDocument({ ...careful, data: Uint8Array.from(bytes), cMapUrl: characterMaps });
    return validatePdfText({ version: 1, pages: await readPages(await task.promise) });
  } catch (error) {
    if (error instanceof PdfError) throw error;
    throw pdfError((error as Error).name === "PasswordException" ? "PDF_PASSWORD" : "PDF_INVALID");
  } finally {
    // Not waited for: this never ends when a page was left in the middle.
    task?.destroy().catch(() => {});
  }
}

/** The whole file is there. Nothing is fetched, drawn or run for it. */
const careful = {
  isEvalSupported: false,
  useWorkerFetch: false,
  useSystemFonts: false,
  disableFontFace: true,
  disableRange: true,
  disableStream: true,
  disableAutoFetch: true,
  enableXfa: false,
  stopAtErrors: true,
  verbosity: 0,
  isOffscreenCanvasSupported: false,
  isImageDecoderSupported: false,
  useWasm: false,
};

async function loadLibrary(): Promise<typeof PdfLibrary> {
  // It asks for this class at once, but needs it only to draw.
  Object.assign(globalThis, { DOMMatrix: class {} });
  // With its worker's code already there, it reads in this process.
  await import("pdfjs-dist/legacy/build/pdf.worker.mjs");
  return import("pdfjs-dist/legacy/build/pdf.mjs");
}

async function readPages(document: PdfLibrary.PDFDocumentProxy): Promise<string[][]> {
  const { numPages } = document;
  if (!Number.isInteger(numPages) || numPages < 1 || numPages > pdfLimits.pages)
    throw pdfError("PDF_LIMIT");
  const lines = new LineReader();
  const pages: string[][] = [];
  for (let number = 1; number <= numPages; number += 1) {
    const page = await document.getPage(number);
    for await (const items of textOf(page)) for (const item of items) lines.add(item);
    pages.push(lines.endPage());
    page.cleanup();
  }
  return pages;
}

/**
 * In parts, so that a page without end is left at the first limit. The stream isn't cancelled
 * then, as a loop over it would do: the library never says that it has.
 */
async function* textOf(page: PdfLibrary.PDFPageProxy): AsyncGenerator<Partial<Item>[]> {
  const reader = page.streamTextContent({ includeMarkedContent: false }).getReader();
  for (let part; !(part = await reader.read()).done;) yield part.value.items;
}

/** Joins the pieces of text that a PDF holds into lines, and counts over all pages. */
class LineReader {
  #page: string[] = [];
  #line = "";
  #previous: Item | undefined; // on the same line
  #items = 0;
  #characters = 0;
  #lines = 0;

  add(piece: Partial<Item>): void {
    this.#items += 1;
    if (this.#items > pdfLimits.items) throw pdfError("PDF_LIMIT");
    if (piece.str === undefined) return;
    const item = piece as Item;
    if (this.#needsSpace(item)) this.#line += " ";
    this.#line += item.str.replace(eachUnreadable, "\uFFFD");
    this.#characters += item.str.length;
    if (this.#characters > pdfLimits.text || this.#line.length > longestLine)
      throw pdfError("PDF_LIMIT");
    this.#previous = item;
    if (item.hasEOL) this.#endLine();
  }

  /** A page without text has one empty line. */
  endPage(): string[] {
    if (this.#line || this.#page.length === 0) this.#endLine();
    const page = this.#page;
    this.#page = [];
    this.#previous = undefined;
    return page;
  }

  /** Many PDF files have no blanks between words, only gaps. */
  #needsSpace({ str, transform, height }: Item): boolean {
    const previous = this.#previous;
    if (!previous || !this.#line || /\s$/.test(this.#line) || !str || /^\s/.test(str)) return false;
    const gap = transform[4] - (previous.transform[4] + previous.width);
    return gap > 0.12 * (Math.abs(height) || Math.abs(previous.height) || 10);
  }

  #endLine() {
    this.#page.push(this.#line);
    this.#line = "";
    this.#previous = undefined;
    this.#lines += 1;
    if (this.#lines > pdfLimits.lines) throw pdfError("PDF_LIMIT");
  }
}
