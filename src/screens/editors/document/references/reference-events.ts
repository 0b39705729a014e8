// References in the text open for editing by a double-click, and by the context menu of
// mouse or keyboard.

import type { MouseEvent } from "react";
import { useOpenDocument, type OpenDocument } from "../open-document";
import type { Place } from "../model/document-summary";
import { openReferenceEditor } from "./reference-dialogs";

/** Handlers for the element around the text. */
export function useReferenceEvents() {
  const document = useOpenDocument();
  function open(event: MouseEvent) {
    const place = document.props.session.editable && referenceAt(document, event.target as Element);
    if (!place) return;
    event.preventDefault();
    openReferenceEditor(document, place);
  }
  return { onDoubleClick: open, onContextMenu: open };
}

const references = ".reference-note, .reference-citation, .document-reference-block";

function referenceAt({ editor }: OpenDocument, target: Element): Place | undefined {
  const element = target.closest(references);
  if (!element) return undefined;
  const pos = editor.view.posAtDOM(element, 0);
  const node = editor.state.doc.nodeAt(pos);
  return node?.isAtom && !node.isText ? { pos, node } : undefined;
}
