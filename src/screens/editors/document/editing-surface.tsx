// The place of the editor in the page.

import { useLayoutEffect, useRef } from "react";
import { useOpenDocument } from "./open-document";

export function EditingSurface() {
  const { editor } = useOpenDocument();
  const place = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    editor.mount(place.current!);
    return () => editor.unmount();
  }, [editor]);

  return <div ref={place} />;
}
