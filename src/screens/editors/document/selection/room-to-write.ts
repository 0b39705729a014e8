// Keeps some lines in sight below the one that is being written. A click leaves the text
// where it is, and a selection that is drawn keeps the mouse in sight.

import { Extension } from "@tiptap/core";
import { Plugin, PluginKey, TextSelection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

const room = { above: 24, below: 72 }; // pixels

const mousePlace = new PluginKey<number | undefined>("mousePlace");

export const RoomToWrite = Extension.create({
  name: "roomToWrite",
  addProseMirrorPlugins: () => [
    new Plugin<number | undefined>({
      key: mousePlace,
      state: {
        init: () => undefined,
        apply(tr, before) {
          if (tr.getMeta("appendedTransaction")) return before;
          return tr.getMeta("pointer") ? tr.selection.head : undefined;
        },
      },
      props: {
        handleScrollToSelection(view) {
          const { selection } = view.state;
          if (!(selection instanceof TextSelection)) return false;
          const place = mousePlace.getState(view.state);
          if (place === undefined) makeRoom(view, selection.head, room);
          // A table is selected as a whole, and may end pages away.
          const isElsewhere = place !== undefined && place !== selection.head;
          if (isElsewhere) makeRoom(view, place, { above: 0, below: 0 });
          return isElsewhere; // wide lines are still to be scrolled to the side
        },
      },
    }),
  ],
});

function makeRoom(view: EditorView, place: number, { above, below }: typeof room) {
  const area = view.dom.closest(".document-scroll");
  if (!area) return;
  const { top, bottom } = area.getBoundingClientRect();
  const caret = view.coordsAtPos(place);
  if (caret.bottom > bottom - below) area.scrollTop += caret.bottom - bottom + below;
  else if (caret.top < top + above) area.scrollTop += caret.top - top - above;
}
