// New rows and columns of a table. What is written in their cells looks like the text in the
// cells beside them, as in Word.

import type { RawCommands } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { addColumnAfter, addRowAfter, selectedRect, TableMap, type Rect } from "@tiptap/pm/tables";

type NewCells = {
  tableStart: number;
  isNew: (place: Rect) => boolean;
  /** How many rows up and columns to the left of each its example stands. */
  example: { up: number; left: number };
};

export const addCells: Pick<RawCommands, "addRowAfter" | "addColumnAfter"> = {
  addRowAfter:
    () =>
    ({ state, dispatch }) => {
      const change = (tr: Transaction) => {
        const isNew = ({ top }: Rect) => top === bottom;
        dispatch!(beginLikeOthers(tr, { tableStart, isNew, example: { up: 1, left: 0 } }));
      };
      if (!addRowAfter(state)) return false;
      const { bottom, tableStart } = selectedRect(state);
      return addRowAfter(state, dispatch && change);
    },
  addColumnAfter:
    () =>
    ({ state, dispatch }) => {
      const change = (tr: Transaction) => {
        const isNew = ({ left }: Rect) => left === right;
        dispatch!(beginLikeOthers(tr, { tableStart, isNew, example: { up: 0, left: 1 } }));
      };
      if (!addColumnAfter(state)) return false;
      const { right, tableStart } = selectedRect(state);
      return addColumnAfter(state, dispatch && change);
    },
};

function beginLikeOthers(tr: Transaction, { tableStart, isNew, example }: NewCells): Transaction {
  const table = tr.doc.nodeAt(tableStart - 1)!;
  const map = TableMap.get(table);
  for (const at of new Set(map.map)) {
    const place = map.findCell(at);
    if (!isNew(place)) continue;
    const beside = (place.top - example.up) * map.width + place.left - example.left;
    const other = table.nodeAt(map.map[beside]!)!;
    const text = other.firstChild!;
    // Headings of a table have a look of their own.
    if (text.type.name !== "paragraph" || other.type !== table.nodeAt(at)!.type) continue;
    const attrs = { ...text.attrs, pageBreakBefore: null, emptyLook: lookOf(text) };
    tr.setNodeMarkup(tableStart + at + 1, undefined, attrs);
  }
  return tr;
}

/** The font, size and colour, but neither emphasis nor links and comments. */
function lookOf({ attrs, firstChild }: Node): unknown {
  if (!firstChild) return attrs.emptyLook;
  const style = firstChild.marks.find(({ type }) => type.name === "textStyle");
  return style ? [style.toJSON()] : null;
}
