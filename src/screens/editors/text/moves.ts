// Where the keys lead the cursor of a text: where they do in every other field. Each sets the
// place in the editor's state at once. What the browser moves by itself, the editor learns of
// later, and takes the next letter for one that replaces what was selected before.

import { EditorSelection, EditorState, type SelectionRange } from "@codemirror/state";
import { Direction, type EditorView, type KeyBinding } from "@codemirror/view";

/** From the end of a selection that moves. */
type Move = (view: EditorView, from: SelectionRange, isForward: boolean) => SelectionRange;

const keys: [back: string, forth: string, move: Move][] = [
  ["Home", "End", toRowEnd],
  ["ArrowUp", "ArrowDown", byRow],
  ["Mod-ArrowUp", "Mod-ArrowDown", byParagraph],
  ["Mod-ArrowLeft", "Mod-ArrowRight", byWord],
  ["PageUp", "PageDown", byPage],
];

export const moves: KeyBinding[] = keys.flatMap(([back, forth, move]) => [
  { key: back, run: go(move, false), shift: select(move, false) },
  { key: forth, run: go(move, true), shift: select(move, true) },
]);

/** Between two rows of a line, an edit leaves the cursor in the second. */
export const stayInRow = EditorState.transactionFilter.of((edit) => {
  const place = edit.docChanged && edit.selection?.main;
  if (!place || !place.empty || place.assoc >= 0) return edit;
  return [edit, { selection: EditorSelection.cursor(place.head, 1), sequential: true }];
});

function go(move: Move, isForward: boolean) {
  return (view: EditorView) => set(view, move(view, headOf(view), isForward));
}

function select(move: Move, isForward: boolean) {
  return (view: EditorView) => {
    const { anchor } = view.state.selection.main;
    const { head, goalColumn, assoc } = move(view, headOf(view), isForward);
    return set(view, EditorSelection.range(anchor, head, goalColumn, undefined, assoc));
  };
}

/** Between two rows the browser draws it in the second, unless it is told otherwise. */
function headOf({ state }: EditorView): SelectionRange {
  const { head, assoc, bidiLevel, goalColumn } = state.selection.main;
  return EditorSelection.cursor(head, assoc || 1, bidiLevel ?? undefined, goalColumn);
}

/** A key that leads nowhere changes nothing, not even the column that ↑ and ↓ keep to. */
function set(view: EditorView, place: SelectionRange) {
  const { anchor, head, assoc } = view.state.selection.main;
  const isThere = place.anchor === anchor && place.head === head && place.assoc < 0 === assoc < 0;
  if (!isThere)
    view.dispatch({
      selection: EditorSelection.create([place]),
      scrollIntoView: true,
      userEvent: "select",
    });
  return true;
}

function toRowEnd(view: EditorView, from: SelectionRange, isForward: boolean) {
  return view.moveToLineBoundary(from, isForward);
}

function byRow(view: EditorView, from: SelectionRange, isForward: boolean, far?: number) {
  const { head, assoc } = view.moveVertically(from, isForward, far);
  return EditorSelection.cursor(head, assoc, undefined, from.goalColumn ?? columnOf(view, from));
}

/** In pixels. */
function columnOf(view: EditorView, { head, assoc }: SelectionRange): number | undefined {
  const drawn = view.coordsAtPos(head, assoc < 0 ? -1 : 1);
  return drawn ? drawn.left - view.contentDOM.getBoundingClientRect().left : undefined;
}

function byParagraph(view: EditorView, from: SelectionRange, isForward: boolean) {
  const { doc } = view.state;
  const { from: start, to: end } = doc.lineAt(from.head);
  for (let at = from; ;) {
    const next = byRow(view, at, isForward);
    if (next.head === at.head || next.head < start || next.head > end) return next;
    at = next;
  }
}

function byWord(view: EditorView, from: SelectionRange, isRight: boolean) {
  const isLeftToRight = view.textDirectionAt(from.head) === Direction.LTR;
  return view.moveByGroup(from, isRight === isLeftToRight);
}

/** The text scrolls along, so that the cursor stays where the eye is. */
function byPage(view: EditorView, from: SelectionRange, isForward: boolean) {
  const page = view.scrollDOM.clientHeight * 0.875; // as in other fields
  const place = byRow(view, from, isForward, page - view.defaultLineHeight);
  view.scrollDOM.scrollBy(0, isForward ? page : -page);
  return place;
}
