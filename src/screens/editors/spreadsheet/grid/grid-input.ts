// What the grid element does with keys and the clipboard. Keys that come from an editor
// inside the grid belong to that editor.

import type { ClipboardEvent, KeyboardEvent, SyntheticEvent } from "react";
import { clearCells } from "../../../../workbook/edits/cells/clear-cells";
import {
  copiedCellsType,
  copyCells,
  readCopiedCells,
} from "../../../../workbook/edits/cells/copied-cells";
import { clipboardText } from "../../../../workbook/edits/cells/clipboard-text";
import { pasteCells } from "../../../../workbook/edits/cells/paste-cells";
import { cellRange } from "../../../../workbook/edits/selection/cell-range";
import { isGeneral } from "../../../../workbook/formats/number-format";
import { rowPassesFilter } from "../../../../workbook/rules/filter";
import { undoKey } from "../../../shortcut-key";
import { cutCellsType, cutSelectedCells, forgetCutCells, pasteCutCells } from "../edits/cut-cells";
import type { OpenWorkbook } from "../open-workbook";
import { decimalKeyText } from "../typing/decimal-signs";
import type { SheetValues } from "../values/sheet-values";
import { cellsInPage, pageOfCells } from "./cells-in-page";
import type { EditableElement } from "./use-composed-text";
import { withRoomForNumbers } from "./room-for-numbers";

/** For the grid element: `<div {...gridInput(workbook)}>`. */
export function gridInput(workbook: OpenWorkbook) {
  return {
    onKeyDown: (event: KeyboardEvent) => handleGridKey(workbook, event),
    onCopy: (event: ClipboardEvent) => copySelection(workbook, event),
    onCut: (event: ClipboardEvent) => copySelection(workbook, event),
    onPaste: (event: ClipboardEvent) => pasteClipboard(workbook, event),
  };
}

const moves = new Set(["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "Enter", "Tab"]);

function handleGridKey(workbook: OpenWorkbook, event: KeyboardEvent) {
  if (isFromEditor(event)) return;
  const { key, shiftKey, ctrlKey } = event;
  const turn = undoKey(event);
  if (turn) void workbook[turn]();
  else if (key === "Escape" && workbook.cut) forgetCutCells();
  else if (key === "Delete" || key === "Backspace") clearSelection(workbook);
  else if (moves.has(key)) workbook.moveSelection(key, shiftKey);
  else if (ctrlKey && key === "PageUp") showSheetBeside(workbook, -1);
  else if (ctrlKey && key === "PageDown") showSheetBeside(workbook, 1);
  else if (isTyped(event) && !comesAsText(event)) workbook.beginCellEdit(decimalKeyText(event, ""));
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
 * The grid takes text as a field does, see `useComposedText`. What stands on a key is less: the letter
 * behind a dead key has an accent. Only the decimal key types another sign than the browser would.
 */
function comesAsText(event: KeyboardEvent): boolean {
  const { editContext } = event.currentTarget as EditableElement;
  const bringsText = event.isTrusted; // a key that a script presses brings none
  return !!editContext && bringsText && decimalKeyText(event, "") === event.key;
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
 * The texts as they show, and beside them the values for other cells, of ours and of other
 * programs. Rows that the filter hides stay out.
 */
function copySelection(workbook: OpenWorkbook, event: ClipboardEvent) {
  if (isFromEditor(event)) return;
  event.preventDefault();
  try {
    const { model, sheetIndex, selection, values, isEditable } = workbook;
    const cells = copyCells(model, sheetIndex, selection, values.value);
    const texts = shownTexts(workbook);
    // Of a workbook that can't be changed, cutting takes a copy.
    const cut = event.type === "cut" && isEditable ? cutSelectedCells(workbook) : undefined;
    if (!cut) forgetCutCells();
    event.clipboardData.setData("text/plain", clipboardText(texts));
    if (cells) event.clipboardData.setData(copiedCellsType, cells);
    if (cells) event.clipboardData.setData("text/html", pageOfCells(cells, texts));
    if (cut) event.clipboardData.setData(cutCellsType, cut);
  } catch (failure) {
    workbook.report(failure);
  }
}

function shownTexts({ sheet, selection, values }: OpenWorkbook): string[][] {
  const { start, end, ids } = cellRange(selection);
  const width = end.col - start.col + 1;
  const rows: string[][] = [];
  for (let at = 0; at < ids.length; at += width)
    if (rowPassesFilter(sheet, start.row + at / width, values.value))
      rows.push(ids.slice(at, at + width).map((address) => copiedText(values, address)));
  return rows;
}

/** A whole number takes all its digits along. Only the cell has no room for them. */
function copiedText({ text, number, cellFormat }: SheetValues, address: string): string {
  const whole = number(address);
  const isWhole = Number.isSafeInteger(whole) && isGeneral(cellFormat(address));
  return isWhole ? String(whole) : text(address);
}

function pasteClipboard(workbook: OpenWorkbook, event: ClipboardEvent) {
  if (isFromEditor(event)) return;
  event.preventDefault();
  const text = event.clipboardData.getData("text/plain");
  const cells =
    event.clipboardData.getData(copiedCellsType) ||
    cellsInPage(event.clipboardData.getData("text/html"), text);
  if (!text && !cells) return; // a picture, for instance, may not clear the cell
  const cut = event.clipboardData.getData(cutCellsType);
  if (cut) return pasteCutCells(workbook, cut);
  pasteCopiedCells(workbook, text, cells).catch(() => {}); // it was reported
}

/** Says when formulas were copied, whose results would look like formulas in their new place. */
async function pasteCopiedCells(workbook: OpenWorkbook, text: string, cells = "") {
  const { firstCell } = workbook;
  const hasResults = readCopiedCells(cells)?.some((row) => row.some(({ isResult }) => isResult));
  await workbook.submitEdit((model, { sheetIndex, read }) => {
    const pasted = pasteCells(model, sheetIndex, firstCell, { text, cells, read });
    const { cells: before } = model.sheets[sheetIndex]!;
    const { cells: after } = pasted.sheets[sheetIndex]!;
    const changed = Object.keys(after).filter((address) => after[address] !== before[address]);
    return withRoomForNumbers(pasted, sheetIndex, changed);
  });
  if (hasResults)
    workbook.report(
      "Formulas were pasted as their values. To continue a formula, use Fill selection on the Home tab.",
    );
}

function isFromEditor({ target }: SyntheticEvent): boolean {
  return (target as Element).matches("input, textarea, select");
}
