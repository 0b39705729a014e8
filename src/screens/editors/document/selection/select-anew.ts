// Selected text is dragged by its letters. Beside them and in selected cells, the mouse draws a
// new selection: the toolkit would take the text along there too, and tear tables apart.

import { Extension } from "@tiptap/core";
import type { ResolvedPos } from "@tiptap/pm/model";
import { Plugin, Selection } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import type { EditorView } from "@tiptap/pm/view";

export const SelectAnew = Extension.create({
  name: "selectAnew",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          mousedown(view, event) {
            const { doc, selection, tr } = view.state;
            if (event.button !== 0 || event.shiftKey || selection.empty) return;
            const place = view.posAtCoords({ left: event.clientX, top: event.clientY });
            if (!place) return;
            const $place = doc.resolve(place.pos);
            if (selection instanceof CellSelection || isBesideText(view, $place, event))
              view.dispatch(tr.setSelection(Selection.near($place)));
          },
        },
      },
    }),
  ],
});

/** The paragraph there reaches further than its lines. */
function isBesideText(view: EditorView, $place: ResolvedPos, { clientX, clientY }: MouseEvent) {
  if (!$place.parent.isTextblock) return false;
  const text = document.createRange();
  text.selectNodeContents(view.nodeDOM($place.before())!);
  const pieces = Array.from(text.getClientRects(), ({ left, right, top, bottom }) => ({
    away: Math.max(top - clientY, clientY - bottom, 0),
    isBeside: clientX < left || clientX > right,
  }));
  const nearest = pieces.reduce((least, { away }) => Math.min(least, away), Infinity);
  return pieces.every(({ away, isBeside }) => isBeside || away > nearest);
}
