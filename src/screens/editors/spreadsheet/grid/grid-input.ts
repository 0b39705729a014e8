// What the grid element does with keys and the clipboard. Keys that come from an editor
// inside the grid belong to that editor.

import type { ClipboardEvent, KeyboardEvent, SyntheticEvent } from "react";
import { clearCells } from "../../../../workbook/edits/cells/clear-cells";
import { copiedCellsType, copyCells } from "../../../../workbook/edits/cells/copied-cells";
import { clipboardText } from "../../../../workbook/edits/cells/clipboard-text";
import { pasteCells } from "../../../../workbook/edits/cells/paste-cells";
import { cellRange } from "../../../../workbook/edits/selection/cell-range";
import { rowPassesFilter } from "../../../../workbook/rules/filter";
import { shortcutKey } from "../../../shortcut-key";
import type { OpenWorkbook } from "../open-workbook";

/** For the grid element: `<div {...gridInput(workbook)}>`. */
export function gridInput(workbook: OpenWorkbook) {
  return {
    onKeyDown: (event: KeyboardEvent) => handleGridKey(workbook, event),
    onCopy: (event: ClipboardEvent) => copySelection(workbook, event),
    onCut: (event: ClipboardEvent) => cutSelection(workbook, event),
    onPaste: (event: ClipboardEvent) => pasteClipboard(workbook, event),
  };
}

const moves = new Set(["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "Enter", "Tab"]);

export function handleGridKey(workbook: OpenWorkbook, event: KeyboardEvent) {
  if (isFromEditor(event)) return;
  const { key, shiftKey, ctrlKey, metaKey } = event;
  const command = ctrlKey || metaKey ? shortcutKey(event) : "";
  if (command === "z" && !shiftKey) void workbook.undo();
  else if (command === "z" || command === "y") void workbook.redo();
  else if (key === "Delete" || key === "Backspace") clearSelection(workbook);
  else if (moves.has(key)) workbook.moveSelection(key, shiftKey);
  else if (ctrlKey && key === "PageUp") showSheetBeside(workbook, -1);
  else if (ctrlKey && key === "PageDown") showSheetBeside(workbook, 1);
  else if (isTyped(event)) workbook.beginCellEdit(key);
  else return;
  event.preventDefault();
}

function clearSelection(workbook: OpenWorkbook) {
  void workbook.queueEdit((model, { sheetIndex, selection, read }) =>
    clearCells(model, sheetIndex, selection, read),
  );
}

/** The cells keep the Tab key, so the worksheet tabs are far away for it. */
function showSheetBeside(workbook: OpenWorkbook, step: -1 | 1) {
  const index = workbook.sheetIndex + step;
  if (workbook.model.sheets[index]) workbook.showSheet(index);
}

/**
 * AltGr types characters too, though some systems report it as Ctrl and Alt. Screen keyboards
 * press keys that have no name but a zero: their text comes as from an input method.
 */
function isTyped(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey } = event;
  const isCommand = (ctrlKey || metaKey || altKey) && !event.getModifierState("AltGraph");
  return [...key].length === 1 && key !== "\0" && !isCommand;
}

/**
 * The texts as they show, and beside them the values for other cells of ours. Rows that the
 * filter hides stay out. Gives whether the clipboard has them.
 */
function copySelection(workbook: OpenWorkbook, event: ClipboardEvent): boolean {
  if (isFromEditor(event)) return false;
  event.preventDefault();
  try {
    const { sheet, selection, values } = workbook;
    const cells = copyCells(sheet, selection, values.value);
    // More could not be pasted again.
    if (!cells && event.type === "cut") throw new Error("Cut up to 10,000 cells at once.");
    event.clipboardData.setData("text/plain", shownText(workbook));
    if (cells) event.clipboardData.setData(copiedCellsType, cells);
    return true;
  } catch (failure) {
    workbook.report(failure);
    return false;
  }
}

function cutSelection(workbook: OpenWorkbook, event: ClipboardEvent) {
  if (!copySelection(workbook, event) || !workbook.isEditable) return;
  const before = workbook.sheet.cells;
  clearSelection(workbook);
  const { cells } = workbook.sheet;
  if (Object.keys(before).some((id) => before[id]!.formula && !cells[id]?.formula))
    workbook.report("Formulas are cut as their results. Undo brings them back.");
}

function shownText({ sheet, selection, values }: OpenWorkbook): string {
  const { start, end, ids } = cellRange(selection);
  const width = end.col - start.col + 1;
  const rows: string[][] = [];
  for (let at = 0; at < ids.length; at += width)
    if (rowPassesFilter(sheet, start.row + at / width, values.value))
      rows.push(ids.slice(at, at + width).map(values.text));
  return clipboardText(rows);
}

function pasteClipboard(workbook: OpenWorkbook, event: ClipboardEvent) {
  if (isFromEditor(event)) return;
  event.preventDefault();
  const text = event.clipboardData.getData("text/plain");
  const cells = event.clipboardData.getData(copiedCellsType);
  if (!text && !cells) return; // a picture, for instance, may not clear the cell
  void workbook.queueEdit((model, { sheetIndex, activeCell, read }) =>
    pasteCells(model, sheetIndex, activeCell, { text, cells, read }),
  );
}

function isFromEditor({ target }: SyntheticEvent): boolean {
  return (target as Element).matches("input, textarea, select");
}
