// Keeps some lines in sight below the one that is being written. A click leaves the text
// where it is.

import { Extension } from "@tiptap/core";
import { Plugin, PluginKey, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

const room = { above: 24, below: 72 }; // pixels

const isByPointer = new PluginKey<boolean>("selectionByPointer");

export const RoomToWrite = Extension.create({
  name: "roomToWrite",
  addProseMirrorPlugins: () => [
    new Plugin<boolean>({
      key: isByPointer,
      state: {
        init: () => false,
        apply: (tr, before) =>
          tr.getMeta("appendedTransaction") ? before : tr.getMeta("pointer") === true,
      },
      props: {
        handleScrollToSelection(view) {
          const { selection } = view.state;
          if (selection instanceof TextSelection && !isByPointer.getState(view.state))
            makeRoom(view, selection.head);
          return false; // wide lines are still to be scrolled to the side
        },
      },
    }),
  ],
});

function makeRoom(view: EditorView, place: number) {
  const area = view.dom.closest(".document-scroll");
  if (!area) return;
  const { top, bottom } = area.getBoundingClientRect();
  const caret = view.coordsAtPos(place);
  if (caret.bottom > bottom - room.below) area.scrollTop += caret.bottom - bottom + room.below;
  else if (caret.top < top + room.above) area.scrollTop += caret.top - top - room.above;
}
