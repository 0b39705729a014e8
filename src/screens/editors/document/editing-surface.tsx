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
    return () => editor.unmount();
  }, [editor]);

  return <div ref={place} {...events} />;
}
