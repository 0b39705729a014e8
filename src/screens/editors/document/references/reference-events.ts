// References in the text open for editing by a double-click, and by the context menu of
// mouse or keyboard.

import { NodeSelection, Selection } from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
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
    goBehind(document.editor.view, place);
    openReferenceEditor(document, place);
  }
  return { onDoubleClick: open, onContextMenu: open };
}

/**
 * Where writing goes on afterwards. The clicks have selected the reference, or the word
 * before it, and the next letter would replace that.
 */
function goBehind({ state, dispatch }: EditorView, { pos, node }: Place): void {
  const $end = state.doc.resolve(pos + node.nodeSize);
  const text = Selection.findFrom($end, 1, true) ?? Selection.findFrom($end, -1, true);
  if (text) dispatch(state.tr.setSelection(text));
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
