// Texts that people read as values: behind an apostrophe, of other programs, or typed when entries were
// still kept as texts. Whoever passes over them says so, and how they become values.

import { enumerated } from "../../../../core/model/text/enumerated";
import { parseCellRef, type CellRectangle } from "../../../../formula/cell-address";
import { isWithin } from "../../../../formula/cell-area";
import { typedValue } from "../../../../workbook/edits/cells/typed-value";
import type { SheetValues } from "./sheet-values";

const mostNamed = 3;

export function someOf(names: readonly string[]): string {
  const others = names.length - mostNamed;
  if (others <= 0) return enumerated(names);
  return `${names.slice(0, mostNamed).join(", ")} and ${others} more`;
}

/** Of cells, and of texts that stand in a formula. Those are in quotes. */
export function missing(texts: readonly string[], what: string): string {
  if (texts.length === 0) return "";
  const [are, their, them] =
    texts.length === 1 ? ["is text", "its value", "it"] : ["are texts", "their values", "them"];
  const wayOut = texts.some((text) => text.startsWith('"'))
    ? ""
    : ` Copy ${them} and press Ctrl+Shift+V to enter ${them} anew.`;
  return `${someOf(texts)} ${are}, so ${what} misses ${their}.${wayOut}`;
}

/** The dates and amounts in an area, from the top. Plain numbers such as 2.10 may be sections. */
export function enteredTexts({ sheet, model }: SheetValues, area: CellRectangle) {
  return Object.keys(sheet.cells)
    .flatMap((address) => {
      const { type, value, formula } = sheet.cells[address]!;
      const place = parseCellRef(address)!;
      if (formula || type !== "text" || !isWithin(area, place)) return [];
      const typed = typedValue(String(value), model);
      return typed?.code ? { address, row: place.row, number: Number(typed.value) } : [];
    })
    .sort((one, other) => one.row - other.row);
}
