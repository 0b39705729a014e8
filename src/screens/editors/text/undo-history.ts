// What was done to a text, for undo and redo. Letters typed one after the other are one step
// until a new word begins or somebody pauses, and so are deleted ones; everything else is a
// step by itself. Only the range that a step changed is kept of it.

import { changedRange } from "./changed-range";

/** What is selected, or twice the place of the cursor. */
export type Selected = readonly [start: number, end: number];

export type Edit = {
  /** Afterwards. */
  text: string;
  before: Selected;
  after: Selected;
  inputType: string; // as the browser calls it
  typed: string;
  time: number; // in milliseconds
};

type Step = { at: number; removed: string; added: string; before: Selected; after: Selected };

const pause = 1_000; // milliseconds

const largestHistory = 16 * 1024 * 1024; // UTF-16 units: all of the longest text, replaced twice
const stepItself = 100; // of them, about

export class UndoHistory {
  #text: string;
  readonly #past: Step[] = []; // the latest last
  #future: Step[] = []; // the next one last, and each the other way round
  /** What is being typed, and how all was before. */
  #typing: { text: string; before: Selected; latest: Edit } | undefined;

  constructor(text: string) {
    this.#text = text;
  }

  add(edit: Edit): void {
    if (edit.text === this.#text) return; // letters were composed and given up
    if (this.#typing && continues(this.#typing.latest, edit)) this.#typing.latest = edit;
    else {
      this.#endStep();
      this.#typing = { text: this.#text, before: edit.before, latest: edit };
    }
    this.#text = edit.text;
    this.#future = [];
  }

  /** The text and what is selected then, unless there is nothing to undo. */
  undo() {
    this.#endStep();
    return this.#turn(this.#past, this.#future);
  }

  redo() {
    return this.#turn(this.#future, this.#past);
  }

  #turn(from: Step[], to: Step[]): { text: string; selected: Selected } | undefined {
    const step = from.pop();
    if (!step) return undefined;
    const { at, removed, added, before, after } = step;
    to.push({ at, removed: added, added: removed, before: after, after: before });
    this.#text = this.#text.slice(0, at) + removed + this.#text.slice(at + added.length);
    return { text: this.#text, selected: before };
  }

  #endStep() {
    if (!this.#typing) return;
    const { text, before, latest } = this.#typing;
    this.#typing = undefined;
    const { start, end, inserted } = changedRange(text, latest.text);
    const [removed, added] = [text.slice(start, end), inserted].map(copied);
    this.#past.push({ at: start, removed, added, before, after: latest.after });
    this.#forgetOldest();
  }

  /** But never the latest. */
  #forgetOldest() {
    let size = 0;
    const tooOld = this.#past.findLastIndex(({ removed, added }, index) => {
      size += removed.length + added.length + stepItself;
      return size > largestHistory && index < this.#past.length - 1;
    });
    this.#past.splice(0, tooOld + 1);
  }
}

const letterByLetter = [
  "insertText",
  "insertLineBreak",
  "deleteContentBackward",
  "deleteContentForward",
];

function continues(latest: Edit, { inputType, before, typed, time }: Edit): boolean {
  if (time - latest.time > pause) return false;
  if (inputType === "insertFromDrop") return latest.inputType === "deleteByDrag";
  const beginsWord = /\s$/.test(latest.typed) && /^\S/.test(typed);
  const isNext = before[0] === latest.after[1] && before[1] === latest.after[1];
  return (
    letterByLetter.includes(inputType) && inputType === latest.inputType && isNext && !beginsWord
  );
}

/** A mere slice would keep the whole text in memory. */
const copied = (text: string) => structuredClone(text);
