// Prints random documents and reads the PDF with another program: every word has to be there,
// none over another one, as many pages as planned, and each footnote at the foot of the page with
// its number. A number after `--` repeats one of them, two print those from the first to the last.

import type {
  BlockNode,
  CellNode,
  InlineNode,
  ParagraphAttributes,
  RichDocument,
} from "../../src/documents/model/rich-document";
import { smallPng } from "../../src/documents/testing/pictures";
import { documentOf, item, row } from "../../src/documents/testing/documents";
import { createPrintDocument } from "../../src/print/page/create-print-document";
import type { PrintDocument } from "../../src/print/page/print-document";
import { openPrinter, readPages, type PrintedPage } from "../../src/print/testing/printed-pages";
import { randomFrom, type Random } from "./lib/random";
import { amount } from "../lib/trial";

const count = amount(60);

const filler = (words: number) => "lorem ipsum dolor sit amet ".repeat(words);

function randomDocument(random: Random): RichDocument {
  let number = 0;
  const noted = 2 + random.below(12); // one in so many paragraphs has a note
  const columns = random.oneIn(2) ? 2 + random.below(2) : 1;

  function text(): InlineNode[] {
    const i = (number += 1);
    const words = random.below(random.oneIn(9) ? 90 : 14);
    const note: InlineNode = {
      type: "footnote",
      attrs: { text: `note${i}; ${filler(random.below(random.oneIn(15) ? 250 : 12))}end${i}.` },
    };
    const fontSize = `${14 + random.below(17)}pt`; // has room in exact lines
    const large: InlineNode = {
      type: "text",
      text: filler(1 + random.below(3)),
      marks: [{ type: "textStyle", attrs: { fontSize } }],
    };
    return [
      { type: "text", text: `first${i}; ${filler(words)}call${i};` },
      ...(random.oneIn(noted) ? [note] : []),
      ...(random.oneIn(12) ? [large] : []),
      { type: "text", text: ` ${filler(random.below(words + 1))}last${i}.` },
    ];
  }

  const attributes = (): ParagraphAttributes => ({
    ...(random.oneIn(4) && { textAlign: "justify" }),
    ...(random.oneIn(15) && { keepNext: true }),
    ...(random.oneIn(15) && { keepLines: true }),
    ...(random.oneIn(30) && { pageBreakBefore: true }),
    ...(random.oneIn(9) && { spaceBefore: random.below(40) }),
    ...(random.oneIn(9) && { lineHeight: 1 + random.below(4) / 2 }),
    ...(random.oneIn(20) && { lineRule: "exact", lineSpacing: 36 }),
    ...(random.oneIn(20) && { widowControl: false }),
  });

  const paragraph = (): BlockNode => ({ type: "paragraph", attrs: attributes(), content: text() });
  const several = <Item>(most: number, make: () => Item) =>
    Array.from({ length: 1 + random.below(most) }, make);

  function cell(): CellNode {
    const isLong = random.oneIn(20);
    const content = several(isLong ? 12 : 2, () => (random.oneIn(12) ? block(3) : paragraph()));
    return { type: "tableCell", content };
  }

  /** Some with a heading, or with cells that reach over several rows. */
  function table(): BlockNode {
    const width = 1 + random.below(columns === 3 ? 1 : 3);
    const length = 1 + random.below(random.oneIn(5) ? 60 : 8);
    const headings = random.oneIn(2) ? 1 + random.below(2) : 0;
    const hasMerged = random.oneIn(2);
    const freeFrom = Array.from({ length: width }, () => 0); // the row, for each column
    const rows = Array.from({ length }, (_, i) => {
      if (i < headings) return row(...freeFrom.map(() => headingCell()));
      const cells = freeFrom.flatMap((free, column) => {
        if (free > i) return [];
        const isMerged = hasMerged && column < width - 1 && random.oneIn(4);
        const rowspan = isMerged ? 1 + random.below(Math.min(6, length - i)) : 1;
        freeFrom[column] = i + rowspan;
        return { ...cell(), attrs: { rowspan } };
      });
      return row(...cells);
    });
    const attrs = { wordTableGrid: freeFrom.map(() => 3_000) };
    return { type: "table", attrs, content: rows };
  }

  const headingCell = (): CellNode => ({
    type: "tableHeader",
    content: [{ type: "paragraph", content: [{ type: "text", text: "Heading" }] }],
  });

  const deepest = columns === 3 ? 1 : 3; // in narrow columns, words would be broken

  function block(depth = 0): BlockNode {
    const kind = random.below(depth < deepest ? 20 : 10);
    if (kind < 10) return paragraph();
    if (kind < 13)
      return { type: "heading", attrs: { level: 1 + random.below(4) }, content: text() };
    if (kind < 16)
      return {
        type: random.oneIn(2) ? "bulletList" : "orderedList",
        content: several(10, () => item(...several(2, () => block(depth + 1)))),
      };
    if (kind === 16) return { type: "blockquote", content: several(4, () => block(depth + 1)) };
    if (kind === 17 && depth === 0) return { type: "pageBreak" };
    if (kind === 18)
      return {
        type: "image",
        attrs: { src: smallPng, width: 50 + random.below(500), height: 50 + random.below(500) },
      };
    return table();
  }

  return {
    ...documentOf(
      { type: "tableOfContents", attrs: { levels: 2 } },
      ...several(amount(50, 5), block),
    ),
    layout: {
      paper: random.oneOf("A4", "Letter", "Legal", "Tabloid"),
      landscape: random.oneIn(5),
      top: 0.5 + random.below(20) / 20,
      bottom: 0.5 + random.below(20) / 20,
      columns,
      pageNumbers: true,
    },
  };
}

async function faultOf(document: RichDocument): Promise<string | undefined> {
  const { pdf, pagination } = await printInTime(createPrintDocument(document));
  const pages = await readPages(pdf);
  if (pages.length !== pagination!.pages)
    return `${pages.length} pages instead of ${pagination!.pages}`;

  const hidden = pages.findIndex(hasTextBehindNotes);
  if (hidden >= 0) return `text behind the notes of page ${hidden + 1}`;
  for (const [i, page] of pages.entries()) {
    const covered = coveredText(page);
    if (covered) return `printed over on page ${i + 1}: ${covered}`;
  }

  const marks = /(?:first|call|last|note|end)\d+(?=[;.])/g;
  const body = { ...document.doc, content: document.doc.content!.slice(1) };
  const written = JSON.stringify(body).match(marks) ?? [];
  const placeOf = new Map<string, number>();
  for (const [i, { items }] of pages.entries()) {
    const text = items.map(({ text }) => text).join("");
    for (const [word] of text.matchAll(marks)) placeOf.set(word, i + 1);
  }
  const missing = written.filter((word) => !placeOf.has(word));
  if (missing.length > 0) return `missing: ${missing.slice(0, 5).join(", ")}`;

  let behindLongNote = 0; // the page on which a note ends that went on there
  for (const word of written) {
    const [, kind, number] = /^([a-z]+)(\d+)$/.exec(word)!;
    const page = placeOf.get(word)!;
    const numberPage = placeOf.get(`call${number}`)!;
    if (kind === "note" && page !== numberPage && page > behindLongNote)
      return `note ${number} on page ${page}, its number on page ${numberPage}`;
    if (kind === "end" && page > numberPage) behindLongNote = page;
  }
  return undefined;
}

const aboveNotes = 14; // points that they cover above their first baseline

function hasTextBehindNotes({ items }: PrintedPage): boolean {
  const isNote = ({ text, size }: PrintedPage["items"][number]) => size < 10 && /[a-z]/.test(text);
  const top = Math.min(...items.filter(isNote).map(({ y }) => y));
  return items.some(({ text, size, y }) => size > 10 && text.trim() !== "" && y > top - aboveNotes);
}

/** A word over another one, whole or in part. */
function coveredText({ items }: PrintedPage): string | undefined {
  const texts = items.filter(({ text }) => text.trim() !== "").toSorted((a, b) => a.y - b.y);
  for (const [i, { text, x, y, width, size }] of texts.entries())
    for (const below of texts.slice(i + 1)) {
      if (below.y - y > size / 2) break;
      const shared = Math.min(x + width, below.x + below.width) - Math.max(x, below.x);
      if (shared > 2) return `“${text.slice(0, 30)}” and “${below.text.slice(0, 30)}”`;
    }
  return undefined;
}

const longest = 120_000; // milliseconds for one document
let printer = await openPrinter();

async function printInTime(document: PrintDocument) {
  const tooLate = setTimeout(() => void printer.close(), longest); // which ends the print
  try {
    return await printer.print(document);
  } catch (error) {
    await printer.close();
    printer = await openPrinter();
    throw error;
  } finally {
    clearTimeout(tooLate);
  }
}

const [from = 1, to = from] = process.argv.slice(2).map(Number);
const last = process.argv[2] ? to : count;
let faults = 0;
for (let seed = from; seed <= last; seed += 1) {
  const fault = await faultOf(randomDocument(randomFrom(seed))).catch((error: Error) =>
    /200 pages/.test(error.message) ? undefined : error.message,
  );
  if (!fault) continue;
  faults += 1;
  console.log(`document ${seed}: ${fault}`);
}
await printer.close();
console.log(`${last - from + 1} random documents printed, ${faults} with a fault`);
if (faults > 0) process.exitCode = 1;
