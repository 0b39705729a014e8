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

type Item = Pick<TextItem, "str" | "dir" | "transform" | "width" | "height" | "hasEOL">;

/** Fonts without a letter put such characters in its place. */
const eachUnreadable = new RegExp(unreadable, "gu");

/** Arabic letters in the shape that they have at one place of a word. */
const shapedLetters = /[\uFE80-\uFEFC]+/g;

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
  #line: Item[] = [];
  #length = 0; // of the line, in characters
  #items = 0;
  #characters = 0;
  #lines = 0;

  add(piece: Partial<Item>): void {
    this.#items += 1;
    if (this.#items > pdfLimits.items) throw pdfError("PDF_LIMIT");
    if (piece.str === undefined) return;
    const item = piece as Item;
    if (item.str) this.#line.push(item);
    this.#length += item.str.length;
    this.#characters += item.str.length;
    if (this.#characters > pdfLimits.text || this.#length > longestLine)
      throw pdfError("PDF_LIMIT");
    if (item.hasEOL) this.#endLine();
  }

  /** A page without text has one empty line. */
  endPage(): string[] {
    if (this.#length > 0 || this.#page.length === 0) this.#endLine();
    const page = this.#page;
    this.#page = [];
    return page;
  }

  #endLine() {
    const text = joined(inReadingOrder(this.#line));
    this.#page.push(text);
    this.#line = [];
    this.#length = 0;
    this.#lines += 1;
    if (this.#lines > pdfLimits.lines || text.length > longestLine) throw pdfError("PDF_LIMIT");
  }
}

/**
 * Some programs draw Arabic and Hebrew from the left, word by word or letter by letter. Numbers
 * change their place with the words, but keep their digits.
 */
function inReadingOrder(line: readonly Item[]): Item[] {
  const scripts = line.map(scriptOf).join("");
  const passages = scripts.includes("l") ? /r[r-]*r/g : /.*r.*/g;
  const ordered = [...line];
  for (const { 0: found, index } of scripts.matchAll(passages)) {
    const passage = line.slice(index, index + found.length);
    if (passage[0]!.transform[4] > passage.at(-1)!.transform[4]) continue;
    const read = wordsAndNumbers(passage).reverse().flat().map(turned);
    read.forEach((item, at) => (ordered[index + at] = item));
  }
  return ordered;
}

/** Letters from the right or from the left, or none. */
function scriptOf({ dir, str }: Item): "r" | "l" | "-" {
  if (!/[\p{Letter}\p{Mark}]/u.test(str)) return "-";
  return dir === "rtl" ? "r" : "l";
}

/** A bracket that opens on the left closes on the right. */
function turned(item: Item): Item {
  const other = { "(": ")", ")": "(", "[": "]", "]": "[" }[item.str];
  return other ? { ...item, str: other } : item;
}

/** Each piece by itself, but for those of one number. */
function wordsAndNumbers(passage: readonly Item[]): Item[][] {
  const isNumber = (item: Item) => scriptOf(item) === "-" && item.str.trim() !== "";
  const parts: Item[][] = [];
  passage.forEach((item, at) => {
    const before = passage[at - 1];
    if (before && isNumber(before) && isNumber(item) && !areApart(before, item))
      parts.at(-1)!.push(item);
    else parts.push([item]);
  });
  return parts;
}

function joined(line: readonly Item[]): string {
  let text = "";
  line.forEach((item, at) => {
    if (text && !/\s$/.test(text) && /^\S/.test(item.str) && areApart(line[at - 1]!, item))
      text += " ";
    text += item.str
      .replace(eachUnreadable, "\uFFFD")
      .replace(shapedLetters, (letters) => letters.normalize("NFKC"));
  });
  return text;
}

/** Many PDF files have no blanks between words, only gaps. Whichever was drawn first may stand behind. */
function areApart(one: Item, other: Item): boolean {
  const [start, otherStart] = [one.transform[4], other.transform[4]];
  const gap = Math.max(otherStart - (start + one.width), start - (otherStart + other.width));
  return gap > 0.12 * (Math.abs(other.height) || Math.abs(one.height) || 10);
}
