// Decides page by page which footnotes stand at its foot, and where the next page begins so
// that they have room.

import { allowBreak } from "./break-page";
import { cutNotes, fitNotes, heightOfNotes } from "./fit-notes";
import { NoteArea, type Footnote } from "./footnotes";
import type { MeasuredPaper } from "./measured-paper";
import { firstBeyond } from "./page-end";
import { PageWindow } from "./page-window";
import { hasHeadings } from "./table-heading";

export type Foot = {
  start: HTMLElement | undefined; // its page begins with it; nothing for the first one
  notes: Footnote[];
  height: number; // pixels
};

export function placeNotes(paper: MeasuredPaper, notes: readonly Footnote[]): Foot[] {
  const area = new NoteArea(paper, notes);
  const window = new PageWindow(paper);
  const feet: Foot[] = [];

  let waiting = [...notes]; // their numbers stand further on
  let carried: Footnote[] = []; // from the page before
  // Cells beside one another may reach over several pages, and the first note may be a late one.
  // Headings of tables on the pages before it would move it.
  const page = hasHeadings(paper)
    ? 0
    : Math.min(...notes.map(({ call }) => paper.pageOf(call.getClientRects()[0]!)));
  if (page > 0) {
    const start = firstBeyond(window.blocks, (part) => paper.pageOf(part) >= page);
    if (start) window.moveTo(start);
  }
  while (waiting.length > 0 || carried.length > 0) {
    fillPage();
  }
  window.showAll();
  area.end();
  return feet;

  function fillPage() {
    const { start } = window;
    let fitted = fitNotes(area, carried, notesAbove);
    let end = window.end();
    if (!end && window.showMore()) return; // the page may hold more, and is filled anew
    if (end && window.isTooLow(end) && allowBreak(end.block)) {
      fitted = fitNotes(area, carried, notesAbove);
      end = window.end();
    }
    let foot = [...carried, ...fitted.notes];
    if (window.isTooLow(end)) {
      // What comes next needs more of the page than notes leave: they go to the next one.
      fitted = { notes: notesAbove(0), height: 0 };
      end = window.end();
      carried = [...carried, ...fitted.notes];
      foot = [];
    } else carried = cutNotes(area, foot, fitted.height);
    waiting = waiting.filter((note) => !fitted.notes.includes(note));
    if (foot.length > 0) {
      feet.push({ start, notes: foot, height: heightOfNotes(area, foot) });
      end = window.keepColumns(end);
    }
    if (end) window.moveTo(end);
    else if (carried.length > 0) window.addPage();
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
