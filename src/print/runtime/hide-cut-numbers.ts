// Finds the numbers of a printed worksheet that would lose digits at the edge of their cell.

import type { WorksheetPrintConfiguration } from "../page/worksheet-configuration";
import { shownNumber, type TextRoom } from "./shown-number";

/** Where the text of a cell stands and how it looks, by the style of the cell. */
type Look = Pick<TextRoom, "font"> & { around: number }; // pixels before the text, and borders

export function hideCutNumbers(
  table: HTMLTableElement,
  { columns }: Pick<WorksheetPrintConfiguration, "columns">,
): void {
  const places = new Map(columns.map(({ index }, place) => [index, place]));
  const looks = new Map<string, Look>();
  const hidden: [Text, string][] = [];
  for (const cell of table.querySelectorAll<HTMLTableCellElement>("[data-print-number]")) {
    const block = textBlock(cell);
    const text = block.lastChild;
    if (!(text instanceof Text)) continue;
    const place = places.get(Number(cell.dataset.printColumn))!;
    const covered = columns.slice(place, place + cell.colSpan);
    const width = covered.reduce((sum, column) => sum + column.width, 0);
    const icon = text.previousSibling ? iconWidth : 0;
    const { font, around } = lookOf(cell, block, looks);
    const shown = shownNumber(text.data, { font, room: width - around - icon });
    if (shown !== text.data) hidden.push([text, shown]);
  }
  for (const [text, shown] of hidden) text.data = shown;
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
  // Cells beside one another share their borders.
  const borders = (pixels(style.borderLeftWidth) + pixels(style.borderRightWidth)) / 2;
  const inner = block === cell ? 0 : pixels(getComputedStyle(block).paddingLeft);
  const { fontStyle, fontWeight, fontSize, fontFamily } = style;
  const font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`;
  const look = { font, around: borders + pixels(style.paddingLeft) + inner };
  looks.set(key, look);
  return look;
}

const pixels = (length: string) => Number.parseFloat(length);
