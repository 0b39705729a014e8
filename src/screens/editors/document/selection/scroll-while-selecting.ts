// While a selection is drawn and the mouse rests above or below the text in sight, the text
// keeps moving, so that it can be selected over many pages.

import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

const pause = 50; // ms between two steps

export const ScrollWhileSelecting = Extension.create({
  name: "scrollWhileSelecting",
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleDOMEvents: {
          mousedown(view, { button }) {
            if (button === 0) followMouse(view);
          },
        },
      },
    }),
  ],
});

/** The toolkit scrolls to where the mouse has moved, so it is told of each step as a move. */
function followMouse({ dom }: EditorView) {
  const area = dom.closest(".document-scroll");
  if (!area) return;
  const end = new AbortController();
  const { signal } = end;
  let last: MouseEvent | undefined;
  const steps = setInterval(() => {
    const { top, bottom } = area.getBoundingClientRect();
    if (last && (last.clientY < top || last.clientY > bottom))
      document.dispatchEvent(new MouseEvent("mousemove", last));
  }, pause);
  signal.addEventListener("abort", () => clearInterval(steps));
  document.addEventListener(
    "mousemove",
    (event) => {
      if (event.buttons === 0) end.abort();
      else last = event;
    },
    { signal },
  );
  for (const type of ["mouseup", "dragstart"])
    document.addEventListener(type, () => end.abort(), { signal });
}
