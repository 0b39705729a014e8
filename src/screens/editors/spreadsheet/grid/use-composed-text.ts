// The text with which a cell edit begins: from the keyboard with its dead keys, from input methods
// and emoji pickers. The grid keeps the keyboard until the text is complete, because an input
// method starts anew when the keyboard goes elsewhere.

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

/** Until the next syllable or word begins, if any does. In some languages one follows the other. */
const betweenWords = 300; // ms

function composedText(workbook: OpenWorkbook, grid: HTMLElement, signal: AbortSignal): EditContext {
  const context = new EditContext();
  let isComposing = false;
  let isComposed = false; // the text, which may be complete, but isn't handed over yet
  let handingOver: ReturnType<typeof setTimeout> | undefined;

  function placeWindow() {
    const cell = grid.querySelector(".active-cell")?.getBoundingClientRect();
    if (!cell) return;
    context.updateControlBounds(cell);
    context.updateSelectionBounds(cell);
    context.updateCharacterBounds(0, [cell]);
  }

  const isInCell = () => workbook.cellEdit?.origin === "grid";

  function show() {
    if (context.text) workbook.beginCellEdit(context.text, undefined, "grid");
    else if (isInCell()) workbook.cancelCellEdit();
  }

  function handOverSoon() {
    clearTimeout(handingOver);
    handingOver = setTimeout(handOver, betweenWords);
  }

  /** To the editor of the cell, unless a click has entered the text meanwhile. */
  function handOver() {
    clearTimeout(handingOver);
    const { text } = context;
    context.updateText(0, text.length, "");
    context.updateSelection(0, 0);
    if (text && (!isComposed || isInCell())) workbook.beginCellEdit(text);
    isComposed = false;
  }

  const listen = (type: string, listener: () => void) =>
    context.addEventListener(type, listener, { signal });
  listen("compositionstart", () => {
    isComposing = isComposed = true;
    clearTimeout(handingOver);
    placeWindow();
  });
  listen("characterboundsupdate", placeWindow);
  listen("textupdate", () => {
    if (!isComposed) return handOver();
    show();
    // Some input methods take a syllable back and write it anew once it is complete.
    if (!isComposing) handOverSoon();
  });
  listen("compositionend", () => {
    isComposing = false;
    handOverSoon();
  });
  // A key that comes with the end of the text belongs to it.
  grid.addEventListener(
    "keydown",
    (event) => {
      const isTaken = event.keyCode === 229; // by the input method
      if (!isComposed || isComposing || isTaken || event.target !== grid) return;
      handOver();
      if (!workbook.cellEdit || event.ctrlKey || event.metaKey) return;
      event.stopPropagation(); // what it types goes to the editor, which has the keyboard now
      if (event.key !== "Enter" && event.key !== "Tab") return;
      event.preventDefault();
      if (workbook.enterAndMove(event.key, event.shiftKey)) workbook.focusGrid();
    },
    { capture: true, signal },
  );
  signal.addEventListener("abort", () => clearTimeout(handingOver));
  return context;
}

// TypeScript doesn't know these yet.

export type EditableElement = HTMLElement & { editContext: EditContext | null };

declare class EditContext extends EventTarget {
  readonly text: string;
  updateText(start: number, end: number, text: string): void;
  updateSelection(start: number, end: number): void;
  updateControlBounds(bounds: DOMRect): void;
  updateSelectionBounds(bounds: DOMRect): void;
  updateCharacterBounds(start: number, bounds: DOMRect[]): void;
}
