// Marks the wrong words of texts and fields that can be changed. The browser's own marks come
// only where somebody has typed, and go when a paragraph is drawn anew.

import { textPlace } from "../text-menu/text-place";
import { zezavavRequest } from "../zezavav-request";
import { partsInSight } from "./in-sight";
import { wordsOf, type Word } from "./words";
import "./wrong-words.css";
import {
  canMark,
  fieldText,
  isField,
  paragraphs,
  paragraphText,
  type ValueRange,
  type WrittenText,
} from "./written-text";

const delay = 300; // ms after a change
const longText = 5_000; // characters, some pages in one paragraph or field

const name = "wrong-word"; // of the marks, also in the style sheet
const isWrong = new Map<string, boolean>();
const markedTexts = new WeakSet<Element>();

/** Whether this text has marks, and so the menu other spellings. */
export function isChecked(text: HTMLElement): boolean {
  return markedTexts.has(text) && text.spellcheck && textPlace(text)?.canChange === true;
}

/** As long as its attribute “spellcheck” allows it. The function ends it. */
export function markWrongWords(text: HTMLElement): () => void {
  const marks = new WrongWordMarks(text);
  return () => marks.end();
}

export class WrongWordMarks {
  #own: (Range | ValueRange)[] = [];
  #isTyping = false; // the word at the cursor may not be finished
  #timer: ReturnType<typeof setTimeout> | undefined;
  readonly #ending = new AbortController();

  constructor(readonly text: HTMLElement) {
    if (!canMark(text)) return;
    markedTexts.add(text);
    const { signal } = this.#ending;
    const changes = new MutationObserver(this.checkSoon);
    changes.observe(text, {
      subtree: true,
      childList: true,
      characterData: true,
      attributeFilter: ["spellcheck", "contenteditable", "aria-readonly", "readonly", "disabled"],
    });
    const size = new ResizeObserver(this.checkSoon);
    size.observe(text); // also tells when it is shown
    signal.addEventListener("abort", () => [changes, size].forEach((each) => each.disconnect()));
    window.addEventListener("scroll", this.checkSoon, { capture: true, passive: true, signal });
    const leaveWord = () => this.#isTyping && this.checkSoon();
    document.addEventListener("selectionchange", leaveWord, { signal });
    text.addEventListener("focusout", leaveWord, { signal });
  }

  /** The text tells of its changes itself, but fields don't tell of what a script has written. */
  readonly checkSoon = () => {
    if (!markedTexts.has(this.text)) return;
    this.#timer ??= setTimeout(() => void this.#check(), delay);
  };

  end() {
    clearTimeout(this.#timer);
    this.#ending.abort();
    markedTexts.delete(this.text);
    if (this.#own.length > 0) this.#mark([]);
  }

  async #check() {
    this.#timer = undefined;
    this.#isTyping = false;
    const found = isChecked(this.text) ? wordsInSight(this.text) : [];
    const finished = found.filter((word) => !this.#isTyped(word));
    const unknown = finished.map(({ word }) => word.text).filter((word) => !isWrong.has(word));
    if (unknown.length === 0)
      this.#mark(
        finished
          .filter(({ word }) => isWrong.get(word.text))
          .map(({ word, written }) => written.rangeOf(word)),
      );
    else {
      await learn(unknown);
      if (!this.#ending.signal.aborted) await this.#check(); // the text may be another by now
    }
  }

  /** A word that is marked already stays so when the cursor comes to it. */
  #isTyped({ word, written }: FoundWord): boolean {
    if (written.cursor !== word.end || document.activeElement !== this.text) return false;
    const range = written.rangeOf(word);
    if (this.#own.some((mark) => isSameRange(mark, range))) return false;
    return (this.#isTyping = true);
  }

  #mark(ranges: (Range | ValueRange)[]) {
    const marks = CSS.highlights.get(name) ?? new Highlight();
    CSS.highlights.set(name, marks);
    for (const range of this.#own) {
      marks.delete(range);
      if ("disconnect" in range) range.disconnect();
    }
    for (const range of ranges) marks.add(range);
    this.#own = ranges;
  }
}

type FoundWord = { word: Word; written: WrittenText };

/** Only these: the browser goes through all marks at each key, and a long text has thousands. */
function wordsInSight(text: HTMLElement): FoundWord[] {
  if (text.getBoundingClientRect().height === 0) return []; // it is hidden
  const texts = isField(text) ? [fieldText(text)] : [...paragraphsInSight(text)].map(paragraphText);
  return texts.flatMap((written) => {
    const words = wordsOf(written.text);
    const inSight =
      written.text.length < longText
        ? words
        : partsInSight(words, (word) => written.rangeOf(word).getBoundingClientRect());
    return inSight.map((word) => ({ word, written }));
  });
}

function* paragraphsInSight(text: Element): Iterable<Element> {
  for (const part of partsInSight(text.children, (part) => part.getBoundingClientRect()))
    if (part.matches(paragraphs)) yield part;
    else if (!part.matches("[contenteditable=false], pre")) yield* paragraphsInSight(part);
}

function isSameRange(one: AbstractRange, other: AbstractRange) {
  return (
    one.startOffset === other.startOffset &&
    one.endOffset === other.endOffset &&
    one.endContainer === other.endContainer // null in fields
  );
}

async function learn(words: string[]) {
  const wrong = new Set(await zezavavRequest("wrongWords", { words: [...new Set(words)] }));
  for (const word of words) isWrong.set(word, wrong.has(word));
}
