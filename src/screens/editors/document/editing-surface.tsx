// The place of the editor in the page.

import { useLayoutEffect, useRef } from "react";
import { useOpenDocument } from "./open-document";
import { useReferenceEvents } from "./references/reference-events";

export function EditingSurface() {
  const { editor } = useOpenDocument();
  const place = useRef<HTMLDivElement>(null);
  const events = useReferenceEvents();

  useLayoutEffect(() => {
    editor.mount(place.current!);
    hideFromReact(editor.view.dom);
    return () => editor.unmount();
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
