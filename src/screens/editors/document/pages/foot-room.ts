// What room footnotes take at the foot of their pages on paper. On the screen, the texts of all
// of them stand behind the text.

import { cutNotes, fitNotes, type NoteRoom } from "../../../../print/runtime/fit-notes";

const noteLine = 14.4; // pixels: 9 points, 1.2 times as high

/** All lengths are in pixels, without zoom. */
type PageNote = {
  top: number; // of its number in the text
  height: number;
};

type BoxOf = (element: Element) => { top: number; height: number };

/** Is asked for one page after the other. */
export class FootRoom implements NoteRoom<PageNote> {
  readonly pageHeight: number;
  readonly around = 9; // the line above, and the space below it
  #waiting: PageNote[]; // their numbers stand further on
  #carried: PageNote[] = []; // from the page before

  constructor(page: HTMLElement, pageHeight: number, boxOf: BoxOf) {
    this.pageHeight = pageHeight;
    const texts = page.querySelectorAll(".document-endnotes:not([data-begins-page]) p");
    const calls = page.querySelectorAll('[data-note="footnote"]');
    this.#waiting = Array.from(texts, (text, i) => {
      const call = calls[i] && boxOf(calls[i]);
      return { top: call ? call.top + call.height / 2 : Infinity, height: boxOf(text).height };
    });
  }

  /**
   * Where a page ends whose notes have room below its text. `endWith` gives the end while that
   * height is left for notes, and the start of the page when nothing fits above them.
   */
  fit(start: number, endWith: (height: number) => number): number {
    let left: number | undefined;
    let end = start;
    const notesAbove = (height: number) => {
      if (height !== left) end = endWith((left = height));
      return this.#waiting.filter(({ top }) => top < end);
    };
    let fitted = fitNotes(this, this.#carried, notesAbove);
    if (end < start + 1 && fitted.height > 0) {
      // What comes next needs more of the page than notes leave: they go to the next one.
      fitted = { notes: notesAbove(0), height: 0 };
      this.#carried.push(...fitted.notes);
    } else this.#carried = cutNotes(this, [...this.#carried, ...fitted.notes], fitted.height);
    this.#waiting = this.#waiting.filter((note) => !fitted.notes.includes(note));
    return end;
  }

  split(note: PageNote, height: number): PageNote | undefined {
    const kept = Math.floor(height / noteLine) * noteLine;
    if (kept <= 0) return undefined;
    const rest = { ...note, height: note.height - kept };
    note.height = kept;
    return rest;
  }
}
