// Selected text can be dragged with a quick hand too. By itself the toolkit takes the mouse for
// drawing a new selection when its first move is longer than 8 pixels, as it is whenever the
// window is busy for a moment.

import { Extension } from "@tiptap/core";
import type { ResolvedPos } from "@tiptap/pm/model";
import { Plugin, Selection } from "@tiptap/pm/state";
import { CellSelection } from "@tiptap/pm/tables";
import type { EditorView } from "@tiptap/pm/view";

/** Of the toolkit's view, but not among its types. */
type ViewInternals = {
  input: { mouseDown: { mightDrag: unknown } | null };
  /** The node is a picture or the like that wasn't selected. */
  dragging: { node?: Selection } | null;
};

export const DragSelection = Extension.create({
  name: "dragSelection",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          /** Beside selected text and in selected cells, a new selection begins. */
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
        /** Dropped on itself, it stays. All of the text would get an empty line before it. */
        handleDrop(view, { clientX, clientY }, _, isMoved) {
          const { dragging } = view as unknown as ViewInternals;
          const { from, to } = dragging?.node ?? view.state.selection;
          const place = view.posAtCoords({ left: clientX, top: clientY });
          return isMoved && place !== null && place.pos >= from && place.pos <= to;
        },
      },
      view(view) {
        const { input } = view as unknown as ViewInternals;
        // The toolkit hears of moves at the document. Until it drags, the browser needs no help.
        const keepSelection = (event: MouseEvent) => {
          if (event.buttons !== 0 && input.mouseDown?.mightDrag) event.stopPropagation();
        };
        document.addEventListener("mousemove", keepSelection, { capture: true });
        return {
          destroy: () =>
            document.removeEventListener("mousemove", keepSelection, { capture: true }),
        };
      },
    }),
  ],
});

/** The paragraph there reaches further than its lines, and the toolkit takes all of it for text. */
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
