// Text that is selected from outside into a table takes the whole table, and what is selected from
// within a cell ends there. Of half a table, the toolkit would delete other text than is selected.

import { Extension } from "@tiptap/core";
import type { ResolvedPos } from "@tiptap/pm/model";
import { Plugin, Selection, TextSelection } from "@tiptap/pm/state";
import { cellAround } from "@tiptap/pm/tables";

export const WholeTables = Extension.create({
  name: "wholeTables",
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(changes, { selection: before }, { selection, tr }) {
        if (!(selection instanceof TextSelection)) return undefined;
        const { $anchor, $head, anchor, head } = selection;
        // Keys also take back what they have selected. The mouse may move on within the table.
        const isKey = anchor === before.anchor && !changes.some((edit) => edit.getMeta("pointer"));
        const direction = head > (isKey ? before.head : anchor) ? 1 : -1;
        const $end = withinCell($anchor, $head) ?? beyondTable($anchor, $head, direction);
        return $end.pos === head ? undefined : tr.setSelection(new TextSelection($anchor, $end));
      },
    }),
  ],
});

/** The end of the cell that is left, or its start. */
function withinCell($anchor: ResolvedPos, { doc, pos }: ResolvedPos): ResolvedPos | undefined {
  const $cell = cellAround($anchor);
  if (!$cell) return undefined;
  const end = $cell.pos + $cell.nodeAfter!.nodeSize;
  if (pos < $cell.pos) return Selection.near(doc.resolve($cell.pos + 1)).$head;
  return pos > end ? Selection.near(doc.resolve(end - 1), -1).$head : undefined;
}

/** The next text in that direction, or in the other one where the document ends with the table. */
function beyondTable($anchor: ResolvedPos, $head: ResolvedPos, direction: 1 | -1): ResolvedPos {
  const $cell = cellAround($head);
  if (!$cell || $cell.pos === cellAround($anchor)?.pos) return $head;
  const edge = direction > 0 ? $cell.after(-1) : $cell.before(-1);
  const next = Selection.findFrom($head.doc.resolve(edge), direction, true);
  return next
    ? beyondTable($anchor, next.$head, direction)
    : beyondTable($anchor, $head, direction > 0 ? -1 : 1);
}
