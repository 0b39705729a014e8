// Decides page by page which footnotes stand at its foot, and where the next page begins so
// that they have room.

import { NoteArea, type Footnote } from "./footnotes";
import type { MeasuredPaper } from "./measured-paper";
import { firstBeyond } from "./page-end";
import { PageWindow } from "./page-window";

export type Foot = {
  page: number; // from 0
  notes: Footnote[];
  height: number; // pixels
};

/** Longer notes go on at the foot of the next page. */
const mostForNotes = 0.5; // of a page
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

  let waiting = notes; // their numbers stand further on
  let carried: Footnote[] = []; // from the page before
  let page = paper.pageOf(notes[0]!.call.getClientRects()[0]!);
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
    const fitted = fitNotes();
    let { numbers } = fitted;
    let end = window.end();
    let foot = [...carried, ...waiting.slice(0, numbers)];
    if (window.isEmpty(end)) {
      // What comes next needs more of the page than notes leave: they go to the next one.
      numbers = numbersOnPage(0);
      end = window.end();
      carried = [...carried, ...waiting.slice(0, numbers)];
      foot = [];
    } else carried = cutNotes(area, foot, fitted.height);
    waiting = waiting.slice(numbers);
    if (foot.length > 0) feet.push({ page, notes: foot, height: area.heightOf(foot) });
    if (end) window.moveTo(end);
    else if (carried.length > 0) window.addPage();
  }

  /**
   * Makes the page as low as its notes ask for, and gives that height and how many numbers
   * stand on it. A note may drive its own number to the next page. The page ends there: with
   * more room the number would come back, and find none for its note.
   */
  function fitNotes(): { numbers: number; height: number } {
    let fewest = 0;
    let most = numbersOnPage(heightWith(0));
    let trial = most;
    while (fewest < most) {
      const numbers = numbersOnPage(heightWith(trial));
      if (numbers > trial) fewest = trial + 1;
      else {
        most = trial;
        fewest = Math.max(fewest, numbers);
      }
      trial = fewest;
    }
    const height = heightWith(most);
    const numbers = numbersOnPage(height);
    const begun = numbers < most && beginLongNote(numbers);
    if (begun) return begun;
    return { numbers: numbersOnPage(height), height };
  }

  /** Too much of the page would stay empty before a long note: its first lines go there. */
  function beginLongNote(before: number): { numbers: number; height: number } | undefined {
    if (waiting[before]!.height < longNote) return undefined;
    const height = area.heightBefore([...carried, ...waiting.slice(0, before)]) + longNote;
    const numbers = numbersOnPage(height);
    return numbers > before ? { numbers, height } : undefined;
  }

  function heightWith(count: number): number {
    return Math.min(mostHeight, area.heightOf([...carried, ...waiting.slice(0, count)]));
  }

  function numbersOnPage(noteHeight: number): number {
    paper.setHeight(paper.pageHeight - noteHeight);
    const { page } = window;
    const isBeyond = ({ call }: Footnote) => {
      const [place] = call.getClientRects();
      return !place || paper.pageOf(place) > page;
    };
    const first = waiting.findIndex(isBeyond);
    return first < 0 ? waiting.length : first;
  }
}

/** Takes what is too much out of the notes of a page, and gives it for the next one. */
function cutNotes(area: NoteArea, notes: Footnote[], height: number): Footnote[] {
  const last = notes.findIndex((_, i) => area.heightOf(notes.slice(0, i + 1)) > height);
  if (last < 0) return [];
  const rest = area.split(notes[last]!, height - area.heightBefore(notes.slice(0, last)));
  return rest ? [rest, ...notes.splice(last + 1)] : notes.splice(last);
}
