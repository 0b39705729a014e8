// The limits of rules. People write and read them like the cells for which they are: a date is
// kept as its number, and listed as a date.

import type { CellRectangle } from "../../../../../formula/cell-address";
import { parseCellRef } from "../../../../../formula/cell-address";
import { addresses, isWithin } from "../../../../../formula/cell-area";
import { typedValue } from "../../../../../workbook/edits/cells/typed-value";
import { formatCellValue } from "../../../../../workbook/formats/format-cell-value";
import { isGeneral } from "../../../../../workbook/formats/number-format";
import type { Comparison } from "../../../../../workbook/model/data-rules";
import { isNumberText } from "../../../../../workbook/model/number-text";
import { foldedText } from "../../../../../workbook/rules/comparison";
import type { SheetValues } from "../../values/sheet-values";

const mostCells = 100; // that are asked for their format

export function withReadLimits<Condition extends Comparison>(
  condition: Condition,
  values: SheetValues,
  area: CellRectangle,
): Condition {
  const { operator } = condition;
  if (isOfText(operator)) return condition;
  const isEquality = operator === "equal" || operator === "notEqual";
  const limits = condition.values.map((limit) => {
    const typed = typedValue(limit, values.model);
    if (!typed || (isEquality && hasText(values, area, limit))) return limit;
    return typeof typed.value === "boolean" ? formatCellValue(typed.value) : String(typed.value);
  });
  return { ...condition, values: limits };
}

/** Such as 2026-01-05 in a CSV file, which is found as it is written. */
function hasText({ sheet, value }: SheetValues, area: CellRectangle, text: string): boolean {
  const wanted = foldedText(text);
  return Object.keys(sheet.cells).some((address) => {
    const { type, formula } = sheet.cells[address]!;
    return (
      (type === "text" || formula) &&
      isWithin(area, parseCellRef(address)!) &&
      foldedText(value(address)) === wanted
    );
  });
}

export function limitTexts(
  { operator, values: limits }: Comparison,
  values: SheetValues,
  area: CellRectangle,
): string {
  const shown = (limit: string) => {
    if (isOfText(operator) || !isNumberText(limit)) return limit;
    const format = formatIn(values, area);
    const { date1904 = false } = values.model;
    return formatCellValue(limit, format, { type: "number", date1904 });
  };
  return limits.map(shown).join(" – ");
}

function isOfText(operator: Comparison["operator"]): boolean {
  return ["contains", "notContains", "startsWith"].includes(operator);
}

/** Of the first cell that has one. */
function formatIn({ sheet }: SheetValues, area: CellRectangle) {
  let asked = 0;
  for (const address of addresses(area)) {
    const format = sheet.cells[address]?.format;
    if (!isGeneral(format)) return format;
    if (++asked === mostCells) break;
  }
  return undefined;
}
