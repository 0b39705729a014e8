// Sees which texts of a printed worksheet are wider than their cells: of numbers nothing may
// be missing. Only those texts are cut off, as cutting is what takes most time in print.

import type { WorksheetPrintConfiguration } from "../page/worksheet-configuration";
import { shownNumber, textWidth } from "./shown-number";

/** Where the text of a cell stands and how it looks, by the style of the cell. */
type Look = {
  font: string;
  around: number; // pixels before the text, and borders
  wraps: boolean;
};

type Fit = { cell: HTMLElement; text?: Text; shown?: string; isCut?: boolean };

export function fitCells(
  table: HTMLTableElement,
  { columns }: Pick<WorksheetPrintConfiguration, "columns">,
): void {
  const places = new Map(columns.map(({ index }, place) => [index, place]));
  const looks = new Map<string, Look>();

  function fitOf(cell: HTMLTableCellElement): Fit {
    const block = textBlock(cell);
    const text = block.lastChild;
    if (!(text instanceof Text)) return { cell };
    const { font, around, wraps } = lookOf(cell, block, looks);
    if (wraps) return { cell };

    const place = places.get(Number(cell.dataset.printColumn))!;
    let room = -around - (text.previousSibling ? iconWidth : 0);
    for (let i = place; i < place + cell.colSpan; i += 1) room += columns[i]!.width;
    if (!("printNumber" in cell.dataset)) return { cell, isCut: textWidth(text.data, font) > room };
    const general = cell.dataset.printNumber ? Number(cell.dataset.printNumber) : undefined;
    const shown = shownNumber(text.data, { font, room, general });
    return { cell, text, shown, isCut: textWidth(shown, font) > room };
  }

  // Reading after a change would lay out the page again.
  const fits = Array.from(table.querySelectorAll<HTMLTableCellElement>("td"), fitOf);
  for (const { cell, text, shown, isCut } of fits) {
    if (text && shown !== undefined && shown !== text.data) text.data = shown;
    if (!isCut) cell.style.overflow = "";
  }
}

const iconWidth = 20; // pixels, with the space behind it

/** Cells of rows with a height hold a block that is cut to it. */
function textBlock(cell: HTMLTableCellElement): Element {
  return cell.firstElementChild instanceof HTMLDivElement ? cell.firstElementChild : cell;
}

function lookOf(cell: HTMLTableCellElement, block: Element, looks: Map<string, Look>): Look {
  const key = cell.getAttribute("style")!;
  const known = looks.get(key);
  if (known) return known;
  const style = getComputedStyle(cell);
  const { fontStyle, fontWeight, fontSize, fontFamily } = style;
  // Cells beside one another share their borders.
  const borders = (pixels(style.borderLeftWidth) + pixels(style.borderRightWidth)) / 2;
  const inner = block === cell ? 0 : pixels(getComputedStyle(block).paddingLeft);
  const look = {
    font: `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`,
    around: borders + pixels(style.paddingLeft) + inner,
    wraps: style.whiteSpace === "pre-wrap",
  };
  looks.set(key, look);
  return look;
}

const pixels = (length: string) => Number.parseFloat(length);
