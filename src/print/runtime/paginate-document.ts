// Lays out the pages of a document: footnotes at the foot of the page with their number, and
// the page of each heading in the contents. The browser breaks the pages itself, here and in
// print. Where notes need room, the next page is told to begin earlier.

import { breakWordsInCrowdedTables } from "./crowded-tables";
import { newArea, takeFootnotes } from "./footnotes";
import { applyDocumentLineMetrics } from "./line-metrics";
import { cutLongRows } from "./long-rows";
import { MeasuredPaper } from "./measured-paper";
import { mostPages } from "./most-pages";
import { placeNotes, type Foot } from "./place-notes";
import { repeatHeadings } from "./table-heading";

/**
 * Gives the number of pages. `read` looks at them while they still stand on the screen: then they
 * are not to be printed, and there may be any number.
 */
export function paginateDocument(
  content: HTMLElement,
  read?: (paper: MeasuredPaper) => void,
): number {
  const checkPages = read ? () => {} : checkPrintedPages;
  const notes = takeFootnotes(content);
  const numbers = addPageNumbers(content);
  breakWordsInCrowdedTables();
  applyDocumentLineMetrics();
  const paper = new MeasuredPaper();
  paper.fillColumns(notes.length > 0 || read !== undefined);
  cutLongRows();
  checkPages(pageCount(paper));
  const feet = notes.length > 0 ? placeNotes(paper, notes, checkPages) : [];
  paper.setHeight(undefined);
  if (!read) paper.fillColumns(false);
  repeatHeadings(paper);
  const pages = pageCount(paper);
  checkPages(pages);
  const areas = feet.map((foot) => footArea(paper, foot));
  writePageNumbers(paper, numbers);
  read?.(paper);
  paper.end();
  content.append(...areas);
  return pages;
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

function checkPrintedPages(pages: number) {
  if (pages > mostPages) throw new Error("Print up to 200 pages at a time.");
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
