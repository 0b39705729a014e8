// New rows and columns of a table. What is written in their cells looks like the text in the
// cells beside them, as in Word.

import type { RawCommands } from "@tiptap/core";
import type { Command, Transaction } from "@tiptap/pm/state";
import { addColumnAfter, addRowAfter, selectedRect, TableMap, type Rect } from "@tiptap/pm/tables";
import { attributesLike } from "../schema/empty-look";

type NewCells = {
  tableStart: number;
  isNew: (place: Rect) => boolean;
  example: Example;
};

/** How many rows up and columns to the left of each new cell its example stands. */
type Example = { up: number; left: number };

export const addCells: Pick<RawCommands, "addRowAfter" | "addColumnAfter"> = {
  addRowAfter: adding(addRowAfter, { up: 1, left: 0 }, (place, { bottom }) => place.top === bottom),
  addColumnAfter: adding(
    addColumnAfter,
    { up: 0, left: 1 },
    (place, { right }) => place.left === right,
  ),
};

function adding(
  add: Command,
  example: Example,
  isBehind: (place: Rect, selected: Rect) => boolean,
): RawCommands["addRowAfter"] {
  return () =>
    ({ state, dispatch }) => {
      if (!add(state)) return false;
      const selected = selectedRect(state);
      const { tableStart } = selected;
      const isNew = (place: Rect) => isBehind(place, selected);
      return add(
        state,
        dispatch && ((tr) => dispatch(beginLikeOthers(tr, { tableStart, isNew, example }))),
      );
    };
}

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
    tr.setNodeMarkup(tableStart + at + 1, undefined, attributesLike(text));
  }
  return tr;
}
