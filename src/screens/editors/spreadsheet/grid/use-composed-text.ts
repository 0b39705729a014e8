// Text that doesn't come letter by letter: from input methods, dead keys, AltGr and emoji
// pickers. It begins a cell edit as typed letters do. The grid keeps the keyboard until the
// text is complete, because an input method starts anew when the keyboard goes elsewhere.

import { useEffect, type RefObject } from "react";
import type { OpenWorkbook } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

export function useComposedText(grid: RefObject<HTMLElement | null>) {
  const workbook = useOpenWorkbook();
  const isEditable = useWorkbook((workbook) => workbook.isEditable);
  useEffect(() => {
    const element = grid.current as EditableElement;
    // Browsers from before 2024 have none. There such texts begin with a double click.
    if (!isEditable || !("EditContext" in window)) return;
    const listening = new AbortController();
    element.editContext = composedText(workbook, element, listening.signal);
    return () => {
      element.editContext = null;
      // The browser keeps a context that anyone listens to, and with it the whole workbook.
      listening.abort();
    };
  }, [grid, workbook, isEditable]);
}

function composedText(workbook: OpenWorkbook, grid: HTMLElement, signal: AbortSignal): EditContext {
  const context = new EditContext();
  let isComposing = false;
  let handingOver: ReturnType<typeof setTimeout> | undefined;

  function placeWindow() {
    const cell = grid.querySelector(".active-cell")?.getBoundingClientRect();
    if (!cell) return;
    context.updateControlBounds(cell);
    context.updateSelectionBounds(cell);
    context.updateCharacterBounds(0, [cell]);
  }

  /** Syllables of some languages follow each other: the next begins as the last one ends. */
  function finishSoon() {
    isComposing = false;
    handingOver = setTimeout(finish);
  }

  function finish() {
    clearTimeout(handingOver);
    handingOver = undefined;
    const { text } = context;
    context.updateText(0, text.length, "");
    context.updateSelection(0, 0);
    if (text) workbook.beginCellEdit(text);
    else if (workbook.cellEdit?.origin === "grid") workbook.cancelCellEdit();
  }

  const listen = (type: string, listener: () => void) =>
    context.addEventListener(type, listener, { signal });
  listen("compositionstart", () => {
    isComposing = true;
    clearTimeout(handingOver);
    handingOver = undefined;
    placeWindow();
  });
  listen("characterboundsupdate", placeWindow);
  listen("textupdate", () => {
    if (isComposing) workbook.beginCellEdit(context.text, undefined, "grid");
    else finish();
  });
  listen("compositionend", finishSoon);
  // A key that comes with the end of the text belongs to it.
  grid.addEventListener(
    "keydown",
    (event) => {
      if (!handingOver || event.target !== grid || event.keyCode === 229) return;
      finish();
      if (event.ctrlKey || event.metaKey) return;
      event.stopPropagation(); // what it types goes to the editor, which has the keyboard now
      if (event.key !== "Enter" && event.key !== "Tab") return;
      event.preventDefault();
      if (workbook.enterAndMove(event.key, event.shiftKey)) workbook.focusGrid();
    },
    { capture: true, signal },
  );
  return context;
}

// TypeScript doesn't know these yet.

type EditableElement = HTMLElement & { editContext: EditContext | null };

declare class EditContext extends EventTarget {
  readonly text: string;
  updateText(start: number, end: number, text: string): void;
  updateSelection(start: number, end: number): void;
  updateControlBounds(bounds: DOMRect): void;
  updateSelectionBounds(bounds: DOMRect): void;
  updateCharacterBounds(start: number, bounds: DOMRect[]): void;
}
