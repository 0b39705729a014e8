// The place of the editor in the page.

import type { Editor } from "@tiptap/core";
import { Selection } from "@tiptap/pm/state";
import { useEffect, useLayoutEffect, useRef } from "react";
import { shortcutKey } from "../../shortcut-key";
import { markWrongWords } from "../../wrong-words/mark-wrong-words";
import { useOpenDocument } from "./open-document";
import { useReferenceEvents } from "./references/reference-events";
import { reachAcrossPage } from "./selection/reach-across-page";
import { focusSelection } from "./selection/show-selection";

export function EditingSurface() {
  const { editor } = useOpenDocument();
  const place = useRef<HTMLDivElement>(null);
  const events = useReferenceEvents();

  useLayoutEffect(() => {
    // In the page already, the toolkit would lay out the whole text before it is complete.
    const surface = document.createElement("div");
    editor.mount(surface);
    hideFromReact(editor.view.dom);
    reachAcrossPage(editor.view);
    startWriting(editor);
    place.current!.append(surface);
    return () => {
      editor.unmount();
      surface.remove();
    };
  }, [editor]);

  useEffect(() => focusSelection(editor.view), [editor]);
  useEffect(() => markWrongWords(editor.view.dom), [editor]);
  useEffect(() => selectReadOnlyText(editor), [editor]);
  useEffect(() => findPlaceAgain(editor), [editor]);

  return <div ref={place} {...events} />;
}

/**
 * A file that was just opened takes what is typed next, at the start of its text. The
 * toolkit would select a table of contents that comes first, and a key would replace it.
 */
function startWriting({ state, view }: Editor) {
  const start = Selection.findFrom(state.doc.resolve(0), 1, true);
  if (start) view.dispatch(state.tr.setSelection(start));
}

/**
 * When the keyboard comes back from elsewhere, as from a dialog, the next key already writes at
 * the place in work. The toolkit finds it a moment later, and a press of the mouse sets its own.
 */
function findPlaceAgain({ view }: Editor) {
  const { dom } = view;
  const find = () => {
    if (!dom.matches(":active")) focusSelection(view);
  };
  dom.addEventListener("focus", find);
  return () => dom.removeEventListener("focus", find);
}

/** With Ctrl+A. For the browser, only text that can be edited has bounds. */
function selectReadOnlyText({ view }: Editor) {
  function press(event: KeyboardEvent) {
    const isSelectAll = (event.ctrlKey || event.metaKey) && shortcutKey(event) === "a";
    if (!isSelectAll || view.editable || !view.dom.checkVisibility()) return;
    if ((event.target as Element).closest("input, textarea, [contenteditable=true], [role=dialog]"))
      return;
    event.preventDefault();
    getSelection()!.selectAllChildren(view.dom);
  }
  window.addEventListener("keydown", press);
  return () => window.removeEventListener("keydown", press);
}

/**
 * Whenever React changes anything on the screen, it goes through all nodes of a focused
 * editable element to keep the selection. The toolkit keeps its own.
 */
function hideFromReact(surface: HTMLElement) {
  Object.defineProperty(surface, "contentEditable", { value: "inherit" });
}
