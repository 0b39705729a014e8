// Texts that people read as values: behind an apostrophe, of other programs, or typed when entries were
// still kept as texts. Whoever passes over them says so, and how they become values.

import { entryNames } from "../../../../core/model/entry-names";
import { enumerated } from "../../../../core/model/text/enumerated";
import {
  type CellPosition,
  type CellRectangle,
  parseCellRef,
} from "../../../../formula/cell-address";
import { isWithin } from "../../../../formula/cell-area";
import { writtenNumber } from "../../../../functions/text/written-values";
import { typedValue } from "../../../../workbook/edits/cells/typed-value";
import type { SheetValues } from "./sheet-values";

const mostNamed = 3;

export function someOf(names: readonly string[]): string {
  const others = names.length - mostNamed;
  if (others <= 0) return enumerated(names);
  return `${names.slice(0, mostNamed).join(", ")} and ${others} more`;
}

/** Those that were written for another country, or as texts on purpose, would be texts again. */
export function missing(texts: readonly string[], what: string, canBeEntered = true): string {
  if (texts.length === 0) return "";
  const [are, their, them] =
    texts.length === 1 ? ["is text", "its value", "it"] : ["are texts", "their values", "them"];
  const wayOut = ` Copy ${them} and press Ctrl+Shift+V to enter ${them} anew.`;
  return `${someOf(texts)} ${are}, so ${what} misses ${their}.${canBeEntered ? wayOut : ""}`;
}

export type EnteredText = CellPosition & {
  address: string;
  number: number; // for which it stands
  canBeEntered: boolean; // and would be that number then
};

/**
 * The dates and amounts in an area, from the top. Plain numbers such as 2.10 may be sections, unless
 * they are added up.
 */
export function enteredTexts(
  { sheet, model }: Pick<SheetValues, "sheet" | "model">,
  area: CellRectangle,
  { areAddedUp = false } = {},
): EnteredText[] {
  return entryNames(sheet.cells)
    .flatMap((address) => {
      const { type, value, formula, format } = sheet.cells[address]!;
      if (formula || type !== "text") return [];
      const place = parseCellRef(address)!;
      if (!isWithin(area, place)) return [];
      const text = String(value);
      const typed = format?.numberFormat === "text" ? undefined : typedValue(text, model);
      const written = typed ?? (areAddedUp && writtenNumber(text, model.date1904 === true));
      if (!written || typeof written !== "object" || !(areAddedUp || written.code)) return [];
      const number = "number" in written ? written.number : written.value;
      if (typeof number === "boolean") return []; // no total takes them
      return { ...place, address, number: Number(number), canBeEntered: typed !== undefined };
    })
    .sort((one, other) => one.row - other.row);
}
