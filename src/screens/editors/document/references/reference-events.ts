// References in the text open for editing by a double-click, and by the context menu of
// mouse or keyboard.

import { NodeSelection } from "@tiptap/pm/state";
import type { MouseEvent } from "react";
import type { Place } from "../model/document-summary";
import { useOpenDocument, type OpenDocument } from "../open-document";
import { openReferenceEditor } from "./reference-dialogs";

/** Handlers for the element around the text. */
export function useReferenceEvents() {
  const document = useOpenDocument();
  function open(event: MouseEvent) {
    if (!document.props.session.editable) return;
    const place = referenceAt(document, event);
    if (!place) return;
    event.preventDefault();
    openReferenceEditor(document, place);
  }
  return { onDoubleClick: open, onContextMenu: open };
}

const references = ".reference-note, .reference-citation, .document-reference-block";
const rightButton = 2;

function referenceAt({ editor }: OpenDocument, event: MouseEvent): Place | undefined {
  const { state, view } = editor;
  const { selection } = state;
  // The key for the menu names no element but the whole text.
  const isKey = event.type === "contextmenu" && event.button !== rightButton;
  const element =
    isKey && selection instanceof NodeSelection
      ? (view.nodeDOM(selection.from) as Element)
      : (event.target as Element).closest(references);
  if (!element?.matches(references)) return undefined;
  const pos = view.posAtDOM(element, 0);
  return { pos, node: state.doc.nodeAt(pos)! };
}
