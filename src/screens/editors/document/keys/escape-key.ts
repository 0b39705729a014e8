// The toolkit takes the Escape key and does nothing with it. The window needs it, to leave
// full screen.

import { Extension } from "@tiptap/core";
import { Plugin } from "@tiptap/pm/state";

export const EscapeKey = Extension.create({
  name: "escapeKey",
  addProseMirrorPlugins() {
    const keydown = (_: unknown, { key }: KeyboardEvent) => key === "Escape"; // passes it by
    return [new Plugin({ props: { handleDOMEvents: { keydown } } })];
  },
});
