// The number format of a cell: a category from a fixed table, or "custom" with a
// code of its own.

import type { CellFormat, NumberFormatCategory } from "../model/workbook-model";
import { builtinNumberFormatCode } from "./builtin-codes";
import { isDateCode, placeholdersOf } from "./date-code";
import { validateNumberFormatCode } from "./validate-number-format-code";

type BuiltinCategory = Exclude<NumberFormatCategory, "custom">;
export type NumberFormatFields = Pick<CellFormat, "numberFormat" | "formatCode">;

/** In the order of every list that shows them. */
export const numberFormatOptions: readonly { key: NumberFormatCategory; label: string }[] = [
  { key: "general", label: "General" },
  { key: "number", label: "Number" },
  { key: "currency", label: "Currency" },
  { key: "accounting", label: "Accounting" },
  { key: "percent", label: "Percentage" },
  { key: "date", label: "Date" },
  { key: "time", label: "Time" },
  { key: "datetime", label: "Date and time" },
  { key: "fraction", label: "Fraction" },
  { key: "scientific", label: "Scientific" },
  { key: "text", label: "Text" },
  { key: "custom", label: "Custom" },
];

/** The id that spreadsheet files give to the code of each category. */
export const builtinNumberFormats: Readonly<Record<BuiltinCategory, number>> = {
  general: 0,
  number: 2,
  currency: 7,
  accounting: 44,
  percent: 10,
  date: 14,
  time: 21,
  datetime: 22,
  fraction: 12,
  scientific: 11,
  text: 49,
};

const builtinCategories = Object.keys(builtinNumberFormats) as BuiltinCategory[];
const isBuiltin = (key: unknown): key is BuiltinCategory =>
  typeof key === "string" && Object.hasOwn(builtinNumberFormats, key);

export function validateNumberFormat<Format extends NumberFormatFields>(
  format: Format = {} as Format,
): Format {
  const category = format.numberFormat || "general";
  if (category === "custom") validateNumberFormatCode(format.formatCode);
  else if (!isBuiltin(category)) throw new Error("Invalid Zezavav number format.");
  else if ("formatCode" in format)
    throw new Error("A custom code requires the Custom number format.");
  return format;
}

/** The code by which a cell of this format is shown. */
export function numberFormatCode(format: NumberFormatFields = {}): string {
  const { numberFormat, formatCode } = validateNumberFormat(format);
  return numberFormat === "custom" ? formatCode! : categoryCode(numberFormat || "general");
}

export function formatFromCode(code: string): NumberFormatFields {
  validateNumberFormatCode(code);
  if (code.toLowerCase() === "general") return { numberFormat: "general" };
  const category = builtinCategories.find((key) => categoryCode(key) === code);
  return category ? { numberFormat: category } : { numberFormat: "custom", formatCode: code };
}

export function isDateNumberFormat(format?: NumberFormatFields): boolean {
  return isDateCode(numberFormatCode(format));
}

function categoryCode(category: BuiltinCategory): string {
  return builtinNumberFormatCode(builtinNumberFormats[category])!;
}

/** Whether a number has as many decimals as there is room for. */
export function isGeneral(format?: NumberFormatFields): boolean {
  return numberFormatCode(format) === "General";
}

export function isPercentFormat(format?: NumberFormatFields): boolean {
  return isPercentCode(numberFormatCode(format));
}

export function isPercentCode(code: string): boolean {
  return placeholdersOf(code).includes("%");
}
