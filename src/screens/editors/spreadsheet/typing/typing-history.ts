// Undo and redo of the text that is being typed into a cell. The browser has one history for all
// texts that were ever in a field, and can't tell where this one began.

import { useLayoutEffect, useRef } from "react";
import { useWorkbook } from "../use-workbook";

type TypedChange = {
  before: string;
  after: string;
  /** Characters behind the place of the change, in both texts. */
  behind: number;
  /** The text took the place of what stood in the cell. */
  isOver: boolean;
};

class TypingHistory {
  #changes: TypedChange[] = [];
  #done = 0; // of the changes; the others are undone
  #isComposing = false;
  #text: string | undefined;

  /** A text that begins or comes from elsewhere has no history. */
  follow(text: string | undefined) {
    if (text === this.#text) return;
    this.#text = text;
    this.#done = 0;
    this.#changes = [];
    this.#isComposing = false;
  }

  /** What an input method composes is one change. */
  add(change: TypedChange, isComposing: boolean) {
    const last = this.#isComposing ? this.#changes[--this.#done] : undefined;
    const { before, isOver } = last ?? change;
    this.#changes.splice(this.#done++, Infinity, { ...change, before, isOver });
    this.#isComposing = isComposing;
    this.#text = change.after;
  }

  endComposing() {
    this.#isComposing = false;
  }

  /** The text has nothing of what stood in the cell. */
  get beganAnew(): boolean {
    const [first] = this.#changes;
    return first !== undefined && (first.isOver || first.before === "");
  }

  /** The text, and how much of it stands behind the caret or what is selected. Nothing at its end. */
  turn(way: "undo" | "redo"): { text: string; behind: number; isAll: boolean } | undefined {
    const change = this.#changes[way === "undo" ? this.#done - 1 : this.#done];
    if (!change) return undefined;
    this.#done += way === "undo" ? -1 : 1;
    const text = way === "undo" ? change.before : change.after;
    this.#text = text;
    return { text, behind: change.behind, isAll: way === "undo" && change.isOver };
  }
}

export function useTypingHistory(): TypingHistory {
  const text = useWorkbook(({ cellEdit }) => cellEdit?.text);
  const history = (useRef<TypingHistory>(null).current ??= new TypingHistory());
  useLayoutEffect(() => history.follow(text), [history, text]);
  return history;
}
