import { TextSelection } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import type { OpenDocument } from "../open-document";
import { kindsAround, selectionFormat } from "../selection/selection-format";
import { edit } from "./edit";

/**
 * Makes a list of the selected paragraphs, or takes it away. Each selected cell gets a
 * list of its own, where the toolkit's command reaches only one of them.
 */
export function toggleList(document: OpenDocument, list: "bulletList" | "orderedList"): void {
  const { state } = document.editor;
  const { selection } = state;
  const toggle = list === "bulletList" ? "toggleBulletList" : "toggleOrderedList";
  if (!(selection instanceof CellSelection)) return void edit(document)[toggle]().run();

  const wasList = selectionFormat(state).around.has(list);
  const chain = edit(document);
  // From the last cell on, so that the places of the others stay.
  for (const { $from, $to } of selection.ranges.toSorted((a, b) => b.$from.pos - a.$from.pos)) {
    const text = TextSelection.between($from, $to);
    if (kindsAround(text.$from).includes(list) === wasList)
      chain.command(({ tr }) => !!tr.setSelection(text.getBookmark().resolve(tr.doc)))[toggle]();
  }
  const cells = selection.getBookmark();
  chain.command(({ tr }) => !!tr.setSelection(cells.map(tr.mapping).resolve(tr.doc))).run();
}
