// Lays out the pages of a document: footnotes at the foot of the page with their number, and
// the page of each heading in the contents. The browser breaks the pages itself, here and in
// print. Where notes need room, the next page is told to begin earlier.

import { contentsClass } from "../../documents/model/page-breaks";
import { endColumnsAtBreaks } from "./break-page";
import { breakWordsInCrowdedTables } from "./crowded-tables";
import { newArea, takeFootnotes, type Footnote } from "./footnotes";
import { applyDocumentLineMetrics } from "./line-metrics";
import { cutLongRows } from "./long-rows";
import { MeasuredPaper } from "./measured-paper";
import { mostPages } from "./most-pages";
import { makePages, type Foot } from "./make-pages";

/** Ready for print. Gives the number of pages. */
export function paginateDocument(content: HTMLElement): number {
  const { paper, notes, numbers } = measureDocument(content);
  const isLimited = notes.length > 0 || content.querySelector(limited) !== null;
  const countedPages = () => {
    const pages = pageCount(paper);
    if (isLimited && pages > mostPages) throw new Error("Print up to 200 pages at a time.");
    return pages;
  };
  countedPages(); // notes and headings only make more of them, which may take minutes
  const feet = makePages(paper, notes);
  const pages = countedPages();
  const areas = feet.map((foot) => footArea(paper, foot));
  writePageNumbers(paper, numbers);
  paper.end();
  content.append(...areas);
  // Paragraphs whose lines were moved down reach below the last page when it is full. Browsers
  // would print an empty one for that.
  document.body.style.cssText = `min-height:${pages * paper.pageHeight}px;overflow-y:clip`;
  return pages;
}

/** With contents, exact lines or notes, a document has so many pages at most. */
const limited = `.${contentsClass},[data-tamwick-line-rule=exact]`;

/** Gives the paper that shows its pages. */
export function layOutDocument(content: HTMLElement): MeasuredPaper {
  const { paper, notes } = measureDocument(content);
  makePages(paper, notes);
  return paper;
}

type MeasuredDocument = {
  paper: MeasuredPaper; // shows pages as the browser ends them
  notes: Footnote[];
  numbers: PageNumber[]; // still to be written
};

function measureDocument(content: HTMLElement): MeasuredDocument {
  const notes = takeFootnotes(content);
  const numbers = addPageNumbers(content);
  endColumnsAtBreaks(content);
  breakWordsInCrowdedTables();
  applyDocumentLineMetrics();
  const paper = new MeasuredPaper();
  cutLongRows();
  return { paper, notes, numbers };
}

function footArea(paper: MeasuredPaper, { start, notes, height }: Foot): HTMLElement {
  const page = start ? paper.pageOf(start.getClientRects()[0]!) : 0;
  const area = newArea();
  area.style.top = `${(page + 1) * paper.pageHeight - height}px`;
  area.append(...notes.map(({ note }) => note));
  return area;
}

function pageCount(paper: MeasuredPaper): number {
  const parts = paper.content.lastElementChild?.getClientRects();
  const last = parts?.[parts.length - 1];
  return last ? paper.pageOf(last) + 1 : 1;
}

// ── Contents ─────────────────────────────────────────────────────────────────

type PageNumber = { number: HTMLElement; heading: HTMLElement };

/** They have their width from the beginning, so that writing them moves no line. */
function addPageNumbers(content: HTMLElement): PageNumber[] {
  const links = content.querySelectorAll<HTMLAnchorElement>(".tamwick-contents a");
  return [...links].flatMap((link) => {
    const heading = document.getElementById(link.hash.slice(1));
    if (!heading) return [];
    const number = document.createElement("span");
    number.className = "tamwick-page-number";
    link.append(number);
    return { number, heading };
  });
}

function writePageNumbers(paper: MeasuredPaper, numbers: PageNumber[]) {
  const pages = numbers.map(({ heading }) => paper.pageOf(heading.getClientRects()[0]!) + 1);
  for (const [i, { number }] of numbers.entries()) number.textContent = `${pages[i]}`;
}
