// Decides page by page which footnotes stand at its foot, and where the next page begins so
// that they have room.

import { allowBreak } from "./break-page";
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

/** What a page holds while some of its height is left for notes. */
type Fitted = { notes: Footnote[]; height: number };

/** Longer notes go on at the foot of the next page, unless a little more room holds them all. */
const mostForNotes = 0.7; // of a page
const mostForWholeNotes = 0.85;
const leastOfLongNote = 0.2; // where it begins

export function placeNotes(
  paper: MeasuredPaper,
  notes: readonly Footnote[],
  checkPages: (pages: number) => void,
): Foot[] {
  const area = new NoteArea(paper, notes);
  const window = new PageWindow(paper);
  const mostHeight = paper.pageHeight * mostForNotes;
  const longNote = paper.pageHeight * leastOfLongNote;
  const feet: Foot[] = [];

  let waiting = [...notes]; // their numbers stand further on
  let carried: Footnote[] = []; // from the page before
  // Cells beside one another may reach over several pages, and the first note may be a late one.
  // Headings of tables on the pages before it would move it.
  let page = hasHeadings(paper)
    ? 0
    : Math.min(...notes.map(({ call }) => paper.pageOf(call.getClientRects()[0]!)));
  if (page > 0) {
    const start = firstBeyond(window.blocks, (part) => paper.pageOf(part) >= page);
    if (start) window.moveTo(start);
  }
  while (waiting.length > 0 || carried.length > 0) {
    checkPages(page + 1);
    fillPage();
    page += 1;
  }
  window.showAll();
  area.end();
  return feet;

  function fillPage() {
    const { start } = window;
    let fitted = fitNotes();
    let end = window.end();
    if (end && window.isTooLow(end) && allowBreak(end.block)) {
      fitted = fitNotes();
      end = window.end();
    }
    let foot = [...carried, ...fitted.notes];
    if (window.isTooLow(end)) {
      // What comes next needs more of the page than notes leave: they go to the next one.
      fitted = pageWith(0);
      end = window.end();
      carried = [...carried, ...fitted.notes];
      foot = [];
    } else carried = cutNotes(area, foot, fitted.height);
    waiting = waiting.filter((note) => !fitted.notes.includes(note));
    if (foot.length > 0) feet.push({ start, notes: foot, height: area.heightOf(foot) });
    if (end) window.moveTo(end);
    else if (carried.length > 0) window.addPage();
  }

  /**
   * Makes the page as low as its notes ask for. A note may drive its own number to the next
   * page. The page ends there: with more room the number would come back, and find none for
   * its note.
   */
  function fitNotes(): Fitted {
    const all = pageWith(heightOf([])).notes;
    const { notes: first } = pageWith(heightOf(all));
    const candidates = [...first, ...all.filter((note) => !first.includes(note))];
    let fewest = first.length;
    let most = all.length;
    while (fewest < most) {
      const trial = fewest;
      const { length } = pageWith(heightOf(candidates.slice(0, trial))).notes;
      if (length > trial) fewest = trial + 1;
      else most = trial;
    }
    const fitted = pageWith(heightOf(candidates.slice(0, most)));
    const driven = candidates.find((note) => !fitted.notes.includes(note));
    // Too much of the page would stay empty before a long note: its first lines go there.
    if (driven && driven.height > longNote)
      return pageWith(area.heightBefore([...carried, ...fitted.notes]) + longNote);
    return fitted;
  }

  function heightOf(notes: readonly Footnote[]): number {
    const height = area.heightOf([...carried, ...notes]);
    return height <= paper.pageHeight * mostForWholeNotes ? height : mostHeight;
  }

  /** Leaves that height for notes, and gives those whose numbers stand on the page then. */
  function pageWith(height: number): Fitted {
    paper.setHeight(paper.pageHeight - height);
    const { page } = window;
    const notes: Footnote[] = [];
    for (const note of waiting) {
      const [place] = note.call.getClientRects();
      if (!place) break; // too far on to be laid out
      if (paper.pageOf(place) <= page) notes.push(note);
    }
    return { notes, height };
  }
}

/** Takes what is too much out of the notes of a page, and gives it for the next one. */
function cutNotes(area: NoteArea, notes: Footnote[], height: number): Footnote[] {
  const last = notes.findIndex((_, i) => area.heightOf(notes.slice(0, i + 1)) > height);
  if (last < 0) return [];
  const rest = area.split(notes[last]!, height - area.heightBefore(notes.slice(0, last)));
  return rest ? [rest, ...notes.splice(last + 1)] : notes.splice(last);
}
