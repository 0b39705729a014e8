// The word in which the cursor stands.

import { isChecked } from "./mark-wrong-words";
import { wordsOf } from "./words";
import { fieldText, isField, paragraphs, paragraphText, type WrittenText } from "./written-text";

type WordAtCursor = {
  word: string;
  /** Writes something else in its place, which can be undone. */
  replace(other: string): void;
};

/** Nothing where spelling isn't checked, and where something is selected. */
export function wordAtCursor(owner: HTMLElement): WordAtCursor | undefined {
  const written = isChecked(owner) && textAtCursor(owner);
  if (!written) return undefined;
  const cursor = written.cursor ?? -1;
  const word = wordsOf(written.text).find(({ start, end }) => start <= cursor && cursor <= end);
  return (
    word && {
      word: word.text,
      replace(other) {
        written.select(word);
        if (!isWrittenByEditor(owner, other)) document.execCommand("insertText", false, other);
      },
    }
  );
}

/** Asks as the browser's own menu would: an editor may know more of its text than the browser. */
function isWrittenByEditor(owner: HTMLElement, data: string): boolean {
  if (isField(owner)) return false;
  const edit = new InputEvent("beforeinput", {
    inputType: "insertReplacementText",
    data,
    targetRanges: [new StaticRange(getSelection()!.getRangeAt(0))],
    bubbles: true,
    cancelable: true,
  });
  return !owner.dispatchEvent(edit);
}

function textAtCursor(owner: HTMLElement): WrittenText | undefined {
  if (isField(owner)) return fieldText(owner);
  const node = getSelection()?.focusNode;
  const element = node instanceof Element ? node : node?.parentElement;
  const paragraph = owner.contains(element!) && element!.closest(paragraphs);
  return paragraph ? paragraphText(paragraph) : undefined;
}
