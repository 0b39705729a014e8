// The words of a text as every other field knows them. The editor's library takes whatever stands
// between two blanks for one, but many languages write whole sentences without any.

import { deleteCharBackwardStrict } from "@codemirror/commands";
import type { EditorState } from "@codemirror/state";
import type { EditorView } from "@codemirror/view";

type Piece = { from: number; to: number; isBlank: boolean; isSign: boolean };

const pieces = new Intl.Segmenter(undefined, { granularity: "word" });
const farthest = 500; // in UTF-16 units, and longer than words are: long texts take it too long

/** The words around a place in its line, with the blanks and signs between them. */
export function wordsAround({ doc }: EditorState, at: number): Piece[] {
  const line = doc.lineAt(at);
  const start = Math.max(line.from, at - farthest);
  const text = doc.sliceString(start, Math.min(line.to, at + farthest));
  return Array.from(pieces.segment(text), ({ index, segment, isWordLike }) => ({
    from: start + index,
    to: start + index + segment.length,
    isBlank: segment.trim() === "",
    isSign: !isWordLike && /^\p{P}/u.test(segment),
  }));
}

/** Where the next word ends, or the one before begins. */
export function wordEdge(state: EditorState, at: number, isForward: boolean): number {
  const { from, to } = state.doc.lineAt(at);
  if (at === (isForward ? to : from))
    return Math.min(Math.max(at + (isForward ? 1 : -1), 0), state.doc.length);
  const around = wordsAround(state, at);
  const edge = isForward
    ? around.find((piece, i) => piece.to > at && isEdge(piece, around[i + 1]))?.to
    : around.findLast((piece, i) => piece.from < at && isEdge(piece, around[i - 1]))?.from;
  return edge ?? (isForward ? around.at(-1)!.to : around[0]!.from);
}

/** Several signs count as one word. */
const isEdge = (piece: Piece, next: Piece | undefined) =>
  !piece.isBlank && !(piece.isSign && next?.isSign);

export function deleteWord(isForward: boolean) {
  return (view: EditorView) => {
    const { readOnly, selection } = view.state;
    const { empty, head } = selection.main;
    if (readOnly || !empty) return deleteCharBackwardStrict(view);
    const edge = wordEdge(view.state, head, isForward);
    view.dispatch({
      changes: { from: Math.min(head, edge), to: Math.max(head, edge) },
      userEvent: isForward ? "delete.forward" : "delete.backward",
      scrollIntoView: true,
    });
    return true;
  };
}
