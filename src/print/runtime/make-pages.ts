// Decides page by page where the next one begins, so that footnotes have room at its foot, and
// tables go on with their heading and merged cells. No later page changes an earlier one.

import { columns } from "./break-page";
import { cutNotes, fitNotes, heightOfNotes } from "./fit-notes";
import { NoteArea, type Footnote } from "./footnotes";
import type { MeasuredPaper } from "./measured-paper";
import { PageWindow } from "./page-window";

export type Foot = {
  start: HTMLElement | undefined; // its page begins with it; nothing for the first one
  notes: Footnote[];
  height: number; // pixels
};

/**
 * Pages without notes and such tables are left to the browser.
 *
 * It ends because each page takes something: of the text, which `moveTo` insists on, or a line of
 * the notes that are left behind the text. A page is filled anew only after something that comes to
 * an end: all blocks are shown, one may break, a table has lost its heading or was cut.
 */
export function makePages(paper: MeasuredPaper, notes: readonly Footnote[]): Foot[] {
  let tables = tablesToCut(paper); // that reach over the end of a page, or may do so
  if (notes.length === 0 && tables.length === 0) return [];
  const area = new NoteArea(paper, notes);
  const window = new PageWindow(paper);
  const feet: Foot[] = [];

  let waiting = [...notes]; // their numbers stand further on
  let carried: Footnote[] = []; // from the page before
  for (let page = firstPage(); page !== undefined; page = firstPage()) {
    window.moveToPage(page);
    do fillPage();
    while (waiting.length > 0 || carried.length > 0 || tables.some(isShown));
    tables = tables.filter((table) => !isBehind(table));
    window.showAll();
    paper.setHeight(undefined);
  }
  area.end();
  return feet;

  /**
   * Cells beside one another may reach over several pages, and the first note may be a late one.
   */
  function firstPage(): number | undefined {
    const cut = tables.filter((table) => table.getClientRects().length > 1);
    const pages = [...waiting.map(({ call }) => call), ...cut].map((each) => pagesOf(each)[0]!);
    return pages.length > 0 ? Math.min(...pages) : undefined;
  }

  function pagesOf(element: Element): number[] {
    return Array.from(element.getClientRects(), (part) => paper.pageOf(part));
  }

  /** On this page or soon behind it. To look for a later one, all pages have to be laid out anew. */
  function isShown(table: HTMLTableElement): boolean {
    return table.getClientRects().length > 0;
  }

  function isBehind(table: HTMLTableElement): boolean {
    return table.compareDocumentPosition(window.start!) === Node.DOCUMENT_POSITION_FOLLOWING;
  }

  function fillPage(): void {
    const { start } = window;
    let fitted = fitNotes(area, carried, notesAbove);
    let end = window.end();
    if (!end && window.showMore()) return fillPage(); // the page may hold more
    if (window.isTooLow(end) && window.allowBreak()) return fillPage();
    // What comes first may need more of the page than notes leave: they get the rest, if any.
    for (const rest of [window.roomBelow, () => 0]) {
      if (!window.isTooLow(end)) break;
      const height = rest();
      fitted = { notes: notesAbove(height), height };
      end = window.end();
    }
    if (window.isTooLow(end) && window.endHeading()) return fillPage();
    // Cut tables may draw other numbers onto the page, or drive some away.
    if (window.endColumns(tables)) return fillPage();
    const foot = [...carried, ...fitted.notes];
    carried = cutNotes(area, foot, fitted.height);
    waiting = waiting.filter((note) => !fitted.notes.includes(note));
    if (foot.length > 0) feet.push({ start, notes: foot, height: heightOfNotes(area, foot) });
    if (end) return window.moveTo(end);
    window.limitColumns();
    tables = [];
    // No note may wait for a number that is shown nowhere.
    carried = [...carried, ...waiting.splice(0)];
    if (carried.length > 0) window.addPage();
  }

  /** Leaves that height for notes, and gives those whose numbers stand on the page then. */
  function notesAbove(height: number): Footnote[] {
    paper.setHeight(paper.pageHeight - height);
    const { page } = window;
    const notes: Footnote[] = [];
    for (const note of waiting) {
      const [place] = note.call.getClientRects();
      if (!place) break; // too far on to be laid out
      if (paper.pageOf(place) <= page) notes.push(note);
    }
    return notes;
  }
}

const mergedCell = "tbody > tr > [rowspan]:not([rowspan='1'])";

/**
 * In print a browser repeats the heading by itself, but not in the columns that show the pages on
 * the screen. Where merged cells go on over a page or a column, it prints the next row over their
 * last lines.
 */
function tablesToCut({ content }: MeasuredPaper): HTMLTableElement[] {
  return [...content.querySelectorAll("table")].filter(
    (table) =>
      !table.closest("td, th") &&
      (table.querySelector(mergedCell) || (table.tHead && !table.closest(columns))),
  );
}
