// What the grid element does with keys and the clipboard. While a text is typed into a cell, both
// belong to that text.

import type { ClipboardEvent, KeyboardEvent } from "react";
import { clearCells } from "../../../../workbook/edits/cells/clear-cells";
import {
  copiedCellsType,
  type CopiedCell,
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
import type { SheetValues } from "../values/sheet-values";
import { withRoomForNumbers } from "./room-for-numbers";

/** For the grid element: `<div {...gridInput(workbook)}>`. */
export function gridInput(workbook: OpenWorkbook) {
  return {
    onKeyDownCapture: (event: KeyboardEvent) => handleGridKey(workbook, event),
    onCopy: (event: ClipboardEvent) => copySelection(workbook, event),
    onCut: (event: ClipboardEvent) => copySelection(workbook, event),
    onPaste: (event: ClipboardEvent) => pasteClipboard(workbook, event),
  };
}

const moves = new Set(["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "Enter", "Tab"]);

function handleGridKey(workbook: OpenWorkbook, event: KeyboardEvent) {
  if (workbook.cellEdit || event.nativeEvent.isComposing) return;
  const { key, shiftKey, ctrlKey } = event;
  const turn = undoKey(event);
  if (turn) void workbook[turn]();
  else if (key === "Escape" && workbook.cut) forgetCutCells();
  else if (key === "Delete" || key === "Backspace") clearSelection(workbook);
  else if (moves.has(key)) workbook.moveSelection(key, shiftKey);
  else if (ctrlKey && key === "PageUp") showSheetBeside(workbook, -1);
  else if (ctrlKey && key === "PageDown") showSheetBeside(workbook, 1);
  else if (key === "PageUp") scrollByPage(event, -1);
  else if (key === "PageDown") scrollByPage(event, 1);
  else return; // what it types begins a text in `CellEditor`
  event.preventDefault();
}

function clearSelection(workbook: OpenWorkbook) {
  void workbook.queueEdit((model, { sheetIndex, selection, read }) =>
    clearCells(model, sheetIndex, selection, read),
  );
}

/** The browser would look for the page in the unseen text. A little of the last page stays in sight. */
function scrollByPage({ currentTarget: grid }: KeyboardEvent, step: -1 | 1) {
  grid.scrollBy({ top: step * grid.clientHeight * 0.875 });
}

/** The cells keep the Tab key, so the worksheet tabs are far away for it. */
function showSheetBeside(workbook: OpenWorkbook, step: -1 | 1) {
  const index = workbook.sheetIndex + step;
  if (workbook.model.sheets[index]) workbook.showSheet(index);
}

/** The texts as they show, and beside them the values for other cells of ours. Rows that the filter hides stay out. */
function copySelection(workbook: OpenWorkbook, event: ClipboardEvent) {
  if (workbook.cellEdit) return;
  event.preventDefault();
  try {
    const { model, sheetIndex, selection, values, isEditable } = workbook;
    const cells = copyCells(model, sheetIndex, selection, values.value);
    // Of a workbook that can't be changed, cutting takes a copy.
    const cut = event.type === "cut" && isEditable ? cutSelectedCells(workbook) : undefined;
    if (!cut) forgetCutCells();
    event.clipboardData.setData("text/plain", clipboardText(shownTexts(workbook)));
    if (cells) event.clipboardData.setData(copiedCellsType, cells);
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
function copiedText({ sheet, text, number }: SheetValues, address: string): string {
  const whole = number(address);
  const isWhole = Number.isSafeInteger(whole) && isGeneral(sheet.cells[address]?.format);
  return isWhole ? String(whole) : text(address);
}

function pasteClipboard(workbook: OpenWorkbook, event: ClipboardEvent) {
  if (workbook.cellEdit) return;
  event.preventDefault();
  const text = event.clipboardData.getData("text/plain");
  const cells = readCopiedCells(event.clipboardData.getData(copiedCellsType));
  if (!text && !cells) return; // a picture, for instance, may not clear the cell
  const cut = event.clipboardData.getData(cutCellsType);
  if (cut) return pasteCutCells(workbook, cut);
  pasteCopiedCells(workbook, text, cells).catch(() => {}); // it was reported
}

/** Says when formulas were copied, whose results would look like formulas in their new place. */
async function pasteCopiedCells(workbook: OpenWorkbook, text: string, cells?: CopiedCell[][]) {
  const { firstCell } = workbook;
  await workbook.submitEdit((model, { sheetIndex, read }) => {
    const pasted = pasteCells(model, sheetIndex, firstCell, { text, cells, read });
    const { cells: before } = model.sheets[sheetIndex]!;
    const { cells: after } = pasted.sheets[sheetIndex]!;
    const changed = Object.keys(after).filter((address) => after[address] !== before[address]);
    return withRoomForNumbers(pasted, sheetIndex, changed);
  });
  if (cells?.some((row) => row.some(({ isResult }) => isResult)))
    workbook.report(
      "Formulas were pasted as their values. To continue a formula, use Fill selection on the Home tab.",
    );
}
