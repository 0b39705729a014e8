// What the pointer selects in a text, where the editor's library does it otherwise than every
// other field.

import { EditorSelection } from "@codemirror/state";
import type { EditorView, MouseSelectionStyle } from "@codemirror/view";
import { wordsAround } from "./words";

export function selectByPointer(view: EditorView, event: MouseEvent): MouseSelectionStyle | null {
  if (event.button !== 0 || event.shiftKey) return null;
  if (event.detail === 2) return selectWords(view, event);
  return event.detail === 1 && isSelected(event) ? dragSelection(view, event) : null;
}

/** A double click takes a word, and as many more as the pointer then passes. */
function selectWords(view: EditorView, event: MouseEvent): MouseSelectionStyle {
  const wordAt = (point: MouseEvent) => {
    const { pos, assoc } = view.posAndSideAtCoords(point, false);
    const around = wordsAround(view.state, pos);
    const found = around.find(({ to }) => to > pos || (to === pos && assoc < 0)) ?? around.at(-1);
    return EditorSelection.range(found?.from ?? pos, found?.to ?? pos);
  };
  let first = wordAt(event);
  return {
    get(now) {
      const last = wordAt(now);
      return last.from < first.from
        ? EditorSelection.single(first.to, last.from)
        : EditorSelection.single(first.from, last.to);
    },
    update({ changes }) {
      first = first.map(changes);
    },
  };
}

/** Whatever is selected is dragged as a whole, also by a pointer that leaves it quickly. */
function dragSelection(view: EditorView, event: MouseEvent): MouseSelectionStyle {
  return {
    get: (now) =>
      now === event
        ? EditorSelection.single(view.posAndSideAtCoords(event, false).pos)
        : view.state.selection,
    update: () => {},
  };
}

function isSelected({ clientX: x, clientY: y }: MouseEvent): boolean {
  const selection = getSelection()!;
  if (selection.isCollapsed) return false;
  return [...selection.getRangeAt(0).getClientRects()].some(
    ({ left, right, top, bottom }) => left <= x && x <= right && top <= y && y <= bottom,
  );
}
