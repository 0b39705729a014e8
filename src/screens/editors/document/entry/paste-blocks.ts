// Pictures, tables and other blocks in which a pasted text doesn't go on. The toolkit would
// select them or the picture behind them, and the next letter would take its place.

import type { Slice } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";
import { keepLineBehind, selectionBehind } from "../edits/insert-block";

/** Writing goes on behind them. Gives nothing when text comes last. */
export function pasteBlocks(state: EditorState, slice: Slice): Transaction | undefined {
  const { content, openStart, openEnd } = slice;
  const last = content.lastChild;
  if (openEnd > 0 || !last?.isBlock || last.isTextblock) return undefined;
  const isAlone = openStart === 0 && content.childCount === 1;
  const tr = isAlone
    ? state.tr.replaceSelectionWith(last, false)
    : state.tr.replaceSelection(slice);
  let end = 0;
  tr.mapping.maps.at(-1)?.forEach((_from, _to, _start, pastedTo) => (end = pastedTo));
  if (end === 0 || tr.doc.resolve(end).parent.inlineContent) return tr;
  keepLineBehind(tr, end);
  return tr.setSelection(selectionBehind(tr, end));
}
