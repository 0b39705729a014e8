// Amounts and dates that are texts, which sums leave out: what to say of such a cell, and of a
// formula that reads others.

import { addresses } from "../../../../formula/cell-area";
import { isSameName } from "../../../../formula/identifiers";
import {
  type Argument,
  type ComparisonSign,
  isPlainReference,
  type ScalarValue,
  type WorksheetEngine,
} from "../../../../formula/types";
import { holdsFor, numberOrder } from "../../../../formula/values/value-order";
import { isWorksheetErrorText } from "../../../../formula/values/worksheet-errors";
import { decimalNumber, worksheetNumberText } from "../../../../formula/values/worksheet-values";
import { sheetPrefix } from "../../../../functions/lookup/address-function";
import { condition } from "../../../../functions/numbers/criterion";
import {
  type Comparison,
  numberReferences,
  type TestedCells,
} from "../../../../functions/numbers/number-references";
import {
  possibleNumbers,
  type WrittenValue,
  writtenValue,
} from "../../../../functions/text/written-values";
import type { WorksheetCell } from "../../../../workbook/model/workbook-model";
import { type FormulaPlace, locationOf, valueOf } from "./formula-place";
import { namedCells, textsReason } from "./named-cells";

/** Empty for texts that are no amounts. */
export function textAmountReason(text: string): string {
  const written = writtenValue(text);
  return written ? `This is text, which sums leave out. Type ${asTyped(written)}.` : "";
}

function asTyped(written: WrittenValue): string {
  switch (written.kind) {
    case "amount":
      return `${worksheetNumberText(written.number)} instead`;
    case "time":
      return `${worksheetNumberText(written.hours)} for the hours`;
    case "date":
      return `=DATE(${written.year},${written.month},${written.day}) and choose the format Date`;
    case "unclear date":
      return "the date as in =DATE(2024,12,31) and choose the format Date";
  }
}

/** Empty for a formula that reads no amount in vain. */
export function leftOutTextsReason(place: FormulaPlace, tree: Argument): string {
  const { added, tested, compared, operands } = numberReferences(tree);
  const leftOut = unique([
    ...added.flatMap((cells) => textAmounts(place, cells)),
    ...tested.flatMap((test) => missedAmounts(place, test)),
  ]);
  if (leftOut.length > 0) return textsReason(leftOut, (them) => `this formula leaves ${them} out`);
  const misread = unique(compared.flatMap((comparison) => misreadAmounts(place, comparison)));
  if (misread.length > 0)
    return textsReason(misread, (them) => `this formula compares ${them} as such`);
  const { engine, sheet, address } = place;
  if (!isWorksheetErrorText(engine.evaluate(sheet.cells[address]!.formula!, address))) return "";
  const texts = unique(operands.flatMap((cells) => textAmounts(place, cells)));
  if (texts.length === 0) return "";
  return `This formula can't calculate with ${namedCells(texts)}, which ${texts.length === 1 ? "is text" : "are texts"}.`;
}

function unique(amounts: readonly TextAmount[]): string[] {
  return [...new Set(amounts.map(({ name }) => name))];
}

type TextAmount = { name: string; text: string };

/** The cells behind a reference that hold an amount as a text. */
function textAmounts(place: FormulaPlace, reference: Argument): TextAmount[] {
  const area = locationOf(place, reference);
  const sheet = area && place.model.sheets.find(({ name }) => isSameName(name, area.sheet));
  if (!sheet) return [];
  const engine = place.engine.forSheet(sheet.name);
  const found: TextAmount[] = [];
  for (const address of addresses(area)) {
    const cell = sheet.cells[address];
    const text = cell && textIn(cell, address, engine);
    if (!text || !writtenValue(text)) continue;
    found.push({ name: sheet === place.sheet ? address : sheetPrefix(sheet.name) + address, text });
  }
  return found;
}

function textIn(cell: WorksheetCell, address: string, engine: WorksheetEngine) {
  const value = cell.formula ? engine.evaluateForDisplay(cell.formula, address) : cell.value;
  const isText = cell.formula || cell.type === undefined || cell.type === "text";
  return isText && typeof value === "string" ? value : undefined;
}

/** Those that would meet the condition if they were numbers. */
function missedAmounts(place: FormulaPlace, { cells, condition: written }: TestedCells) {
  const amounts = textAmounts(place, cells);
  if (amounts.length === 0) return [];
  const { sign, wanted } = condition(valueOf(place, written));
  if (typeof wanted !== "number" || sign === "<>") return [];
  return amounts.filter(
    (amount) =>
      (sign !== "=" || decimalNumber(amount.text) === undefined) &&
      numbersMeant(place, amount.text)!.some((number) =>
        holdsFor[sign](numberOrder(number, wanted)),
      ),
  );
}

/** Those with which a comparison would say something else if they were numbers. */
function misreadAmounts(place: FormulaPlace, comparison: Comparison): TextAmount[] {
  const { left, right, operator } = comparison;
  const amounts = [left, right]
    .filter(isPlainReference)
    .flatMap((side) => textAmounts(place, side));
  if (amounts.length === 0) return [];
  const holds = valueOf(place, comparison);
  const [ones, others] = [left, right].map((side) => numbersMeant(place, valueOf(place, side)));
  if (typeof holds !== "boolean" || !ones || !others) return [];
  const isMisread = ones.some(
    (one, reading) =>
      holdsFor[operator as ComparisonSign](numberOrder(one, others[reading]!)) !== holds,
  );
  return isMisread ? amounts : [];
}

/** Of an unclear date both, in the same order for all. */
function numbersMeant({ model }: FormulaPlace, value: ScalarValue): readonly number[] | undefined {
  if (typeof value === "number") return [value, value];
  const written = typeof value === "string" ? writtenValue(value) : undefined;
  return written && possibleNumbers(written, model.date1904 === true);
}
