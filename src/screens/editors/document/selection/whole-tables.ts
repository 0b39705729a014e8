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
        const $end = besideAnchor($anchor, $head, direction);
        return $end.pos === head ? undefined : tr.setSelection(new TextSelection($anchor, $end));
      },
    }),
  ],
});

/** The nearest text in the same cell, or in none as well: in that direction, or else in the other. */
function besideAnchor(
  $anchor: ResolvedPos,
  { doc, pos }: ResolvedPos,
  direction: 1 | -1,
): ResolvedPos {
  const $cell = cellAround($anchor);
  const start = $cell ? $cell.pos + 1 : 0;
  const end = start + ($cell?.nodeAfter ?? doc).content.size;

  function find(place: number, way: number): ResolvedPos | undefined {
    const $text = Selection.findFrom(doc.resolve(place), way, true)?.$head;
    if (!$text || $text.pos < start || $text.pos > end) return undefined;
    const $other = cellAround($text);
    if ($other?.pos === $cell?.pos) return $text;
    return find(way > 0 ? $other!.after(-1) : $other!.before(-1), way);
  }

  const place = Math.min(Math.max(pos, start), end);
  return find(place, direction) ?? find(place, -direction) ?? $anchor;
}
