// Texts that a macro writes into cells. It writes numbers and dates as Americans do, whoever runs it, and
// its author may have meant them as his own country does.

import { localSpelling, type Spelling } from "../../../workbook/formats/local-spelling";

export const macroSpelling: Spelling = { ...localSpelling, decimalSign: ".", groupSign: "," };

/** Whether macros and this user read two numbers or days in it, as in 1,250 and 5/6/2026. */
export function isUnclearText(text: string, { decimalSign, isDayFirst } = localSpelling): boolean {
  return (
    (decimalSign === "," && /^\D*\d{1,3}[.,]\d{3}\D*$/.test(text)) ||
    (isDayFirst && /^\d{1,2}([-/])\d{1,2}\1\d/.test(text))
  );
}

/** Formulas refuse ">=5/6/2026", which is another day in each country. Macros mean the sixth of May. */
export function withClearDates(formula: string): string {
  return formula.replace(
    /"([<=>]+)(0?[1-9]|1[0-2])\/(\d{1,2})\/(\d{4})"/g,
    (_, sign, month, day, year) => `"${sign}"&DATE(${year},${month},${day})`,
  );
}
