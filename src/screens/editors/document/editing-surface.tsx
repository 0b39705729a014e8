// The place of the editor in the page.

import { useLayoutEffect, useRef } from "react";
import { useOpenDocument } from "./open-document";
import { useReferenceEvents } from "./references/reference-events";

export function EditingSurface() {
  const { editor } = useOpenDocument();
  const place = useRef<HTMLDivElement>(null);
  const events = useReferenceEvents();

  useLayoutEffect(() => {
    // In the page already, the toolkit would lay out the whole text before it is complete.
    const surface = document.createElement("div");
    editor.mount(surface);
    hideFromReact(editor.view.dom);
    place.current!.append(surface);
    return () => {
      editor.unmount();
      surface.remove();
    };
  }, [editor]);

  return <div ref={place} {...events} />;
}

/**
 * Whenever React changes anything on the screen, it goes through all nodes of a focused
 * editable element to keep the selection. The toolkit keeps its own.
 */
function hideFromReact(surface: HTMLElement) {
  Object.defineProperty(surface, "contentEditable", { value: "inherit" });
}
