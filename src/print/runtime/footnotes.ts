// The footnotes of a print page: their numbers in the text, and their texts to be placed at
// the foot of pages.

import type { NoteRoom } from "./fit-notes";
import type { MeasuredPaper } from "./measured-paper";
import { textBeyond } from "./page-end";
import { splitText } from "./split-text";

export type Footnote = {
  call: HTMLElement; // the number in the text
  note: HTMLElement;
  height: number; // pixels
};

/** Takes the notes out of the text and leaves their numbers there. */
export function takeFootnotes(content: HTMLElement): Footnote[] {
  return [...content.querySelectorAll<HTMLElement>(".tamwick-footnote")].map((text, i) => {
    const call = document.createElement("sup");
    call.className = "tamwick-footnote-call";
    call.textContent = `${i + 1}`;
    text.replaceWith(call);

    const number = document.createElement("span");
    number.className = "tamwick-footnote-number";
    number.textContent = `${i + 1}. `;
    const note = document.createElement("div");
    note.className = "tamwick-footnote";
    note.append(number, ...text.childNodes);
    return { call, note, height: 0 };
  });
}

/** Lays notes out as wide as they will stand on paper. */
export class NoteArea implements NoteRoom<Footnote> {
  readonly pageHeight: number;
  readonly around: number;
  readonly #area: HTMLElement;

  constructor(paper: MeasuredPaper, notes: readonly Footnote[]) {
    this.pageHeight = paper.pageHeight;
    this.#area = newArea();
    this.#area.style.visibility = "hidden";
    paper.content.before(this.#area);
    this.around = this.#area.getBoundingClientRect().height;
    this.#area.append(...notes.map(({ note }) => note));
    const heights = notes.map(({ note }) => note.getBoundingClientRect().height);
    for (const [i, note] of notes.entries()) note.height = heights[i]!;
  }

  split(footnote: Footnote, height: number): Footnote | undefined {
    const { note } = footnote;
    const lowest = note.getBoundingClientRect().top + height;
    const place = textBeyond(note, ({ bottom }) => bottom > lowest);
    if (!place || isFirst(place, note)) return undefined;
    const rest = splitText(note, place);
    footnote.height = note.getBoundingClientRect().height;
    return { ...footnote, note: rest, height: rest.getBoundingClientRect().height };
  }

  end() {
    this.#area.remove();
  }
}

export function newArea(): HTMLElement {
  const area = document.createElement("div");
  area.className = "tamwick-footnotes";
  return area;
}

/** Also of a note that began on the page before, which has no number. */
function isFirst({ node, offset }: { node: Node; offset: number }, note: HTMLElement): boolean {
  const before = document.createRange();
  before.setStart(note, 0);
  before.setEnd(node, offset);
  return before.toString() === "";
}
