// Selected text can be dragged with a quick hand too. By itself the toolkit takes the mouse for
// drawing a new selection when its first move is longer than 8 pixels, as it is whenever the
// window is busy for a moment.

import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";

/** Of the toolkit's view, but not among its types. */
type ViewInternals = { input: { mouseDown: { mightDrag: unknown } | null } };

export const DragSelection = Extension.create({
  name: "dragSelection",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        /** Dropped on itself, it stays. All of the text would get an empty line before it. */
        handleDrop(view, { clientX, clientY }, _, isMoved) {
          const { from, to } = view.state.selection;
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
