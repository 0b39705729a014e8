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
import { numberFromText, plainNumber } from "../../../../formula/values/worksheet-values";
import { writtenNumber } from "../../../../functions/text/written-values";
import { type TypedValue, typedValue } from "../../../../workbook/edits/cells/typed-value";
import { clearMoment } from "../../../../workbook/formats/clear-moment";
import { isDateCode } from "../../../../workbook/formats/date-code";
import { formatCellValue } from "../../../../workbook/formats/format-cell-value";
import { americanSpelling } from "../../../../workbook/formats/local-spelling";
import type { WorkbookModel, WorksheetCell } from "../../../../workbook/model/workbook-model";
import type { SheetValues } from "./sheet-values";

const mostNamed = 3;

export function someOf(names: readonly string[]): string {
  const others = names.length - mostNamed;
  if (others <= 0) return enumerated(names);
  return `${names.slice(0, mostNamed).join(", ")} and ${others} more`;
}

/** Those that were written for another country, or as texts on purpose, would be texts again. */
export function missing(texts: readonly EnteredText[], what: string): string {
  if (texts.length === 0) return "";
  const names = [...new Set(texts.map(({ address }) => address))];
  const [are, their, them] =
    names.length === 1 ? ["is text", "its value", "it"] : ["are texts", "their values", "them"];
  const doubt = texts.find(({ doubt }) => doubt)?.doubt;
  const copy = doubt ? `If ${doubt}, copy` : "Copy";
  const wayOut = ` ${copy} ${them} and press Ctrl+Shift+V to enter ${them} anew.`;
  const canBeEntered = texts.every(({ canBeEntered }) => canBeEntered);
  return `${someOf(names)} ${are}, so ${what} misses ${their}.${canBeEntered ? wayOut : ""}`;
}

export type EnteredText = CellPosition & Reading & { address: string };

type Reading = {
  number: number; // for which the text stands
  inOperators: number; // what A1*1 makes of it, or NaN
  inFunctions: number; // and what ROUND(A1,2) does
  canBeEntered: boolean; // and would be that number then
  isPlain: boolean; // such as 2.10
  hasUnit: boolean; // that cells don't know, such as 30 min: 12 a may also be a house
  doubt?: string; // what the user reads, where a program or a macro may have meant something else
};

/**
 * The dates and amounts in an area, from the top. Plain numbers may be sections, unless they are
 * added up.
 */
export function enteredTexts(
  { sheet: { cells }, model }: Pick<SheetValues, "sheet" | "model">,
  area: CellRectangle,
  { areAddedUp = false } = {},
): EnteredText[] {
  const readings = model.date1904 ? readingsFrom1904 : readingsFrom1900;
  return entryNames(cells)
    .flatMap((address) => {
      const cell = cells[address]!;
      if (cell.formula || cell.type !== "text") return [];
      const place = parseCellRef(address)!;
      if (!isWithin(area, place)) return [];
      let reading = readings.get(cell);
      if (reading === undefined) readings.set(cell, (reading = readingOf(cell, model)));
      const isMeant = reading && (areAddedUp || (reading.canBeEntered && !reading.isPlain));
      return isMeant ? { ...place, ...reading!, address } : [];
    })
    .sort((one, other) => one.row - other.row);
}

/** Cells never change, and each selected formula may ask for thousands of them. */
const readingsFrom1900 = new WeakMap<WorksheetCell, Reading | null>();
const readingsFrom1904 = new WeakMap<WorksheetCell, Reading | null>();

function readingOf({ value, format }: WorksheetCell, model: WorkbookModel): Reading | null {
  const text = String(value);
  const typed = format?.numberFormat === "text" ? undefined : typedValue(text, model);
  const known = typed ?? writtenNumber(text, model.date1904 === true);
  const written = known ?? amountWithUnit(text);
  if (typeof written !== "object") return null;
  const number = "number" in written ? written.number : written.value;
  if (typeof number === "boolean") return null; // no total takes them
  const doubt = typed && doubtOn(text, typed, model);
  return {
    ...{
      number: Number(number),
      inOperators: plainNumber(text),
      inFunctions: numberFromText(text),
    },
    ...{ canBeEntered: typed !== undefined, isPlain: !written.code, hasUnit: !known },
    ...(doubt && { doubt }),
  };
}

/** Such as 1.250,50 KM or 30 min. Cells know few units, and keep such a text. */
function amountWithUnit(text: string): TypedValue | undefined {
  const [, amount] = /^(-?\d[\d.,\s'’]*)\p{L}{1,4}\.?$/u.exec(text.trim()) ?? [];
  return amount ? typedValue(amount) : undefined;
}

/** Programs and macros write as Americans do: 1.125 may be 1125 to the user, and less than two to them. */
function doubtOn(text: string, typed: TypedValue, { date1904 }: WorkbookModel): string | undefined {
  const byProgram = typedValue(text, { date1904, spelling: americanSpelling });
  if (!byProgram || Number(byProgram.value) === Number(typed.value)) return undefined;
  const { value, code = "General" } = typed;
  const number = Number(value);
  return `${text} means ${isDateCode(code) ? clearMoment(number, code, date1904) : formatCellValue(number)}`;
}
