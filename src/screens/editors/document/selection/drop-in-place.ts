// Selected text that is dropped on itself stays as it is. The toolkit would put an empty line
// before the text when all of it is dragged.

import { Extension } from "@tiptap/core";
import { Plugin, type Selection } from "@tiptap/pm/state";

/** Of the toolkit's view, but not among its types. The node is one that wasn't selected. */
type Dragging = { dragging: { node?: Selection } | null };

export const DropInPlace = Extension.create({
  name: "dropInPlace",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDrop(view, { clientX, clientY }, _, isMoved) {
          const { dragging } = view as unknown as Dragging;
          const { from, to } = dragging?.node ?? view.state.selection;
          const place = view.posAtCoords({ left: clientX, top: clientY });
          return isMoved && place !== null && place.pos >= from && place.pos <= to;
        },
      },
    }),
  ],
});
