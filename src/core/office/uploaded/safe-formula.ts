// The formulas that may be written into a file which this application does not
// calculate itself: known functions over the file's own cells.

import { fail } from "../../model/fail";

const longestFormula = 8192;

const allowedFunctions = new Set(
  `SUM AVERAGE MIN MAX COUNT COUNTA COUNTIF COUNTIFS SUMIF SUMIFS IF IFS IFERROR AND OR NOT ROUND
  ROUNDUP ROUNDDOWN ABS MOD POWER SQRT CONCAT CONCATENATE LEFT RIGHT MID LEN TRIM UPPER LOWER TEXT
  VALUE DATE YEAR MONTH DAY TODAY NOW VLOOKUP HLOOKUP XLOOKUP INDEX MATCH ISBLANK ISNUMBER ISTEXT
  PRODUCT SUBTOTAL MEDIAN STDEV STDEV.S VAR VAR.S SUMPRODUCT CEILING FLOOR INT TRUE FALSE`.split(
    /\s+/,
  ),
);

/** The formula without its leading "=". */
export function safeFormula(text: string): string {
  const formula = text.replace(/^=/, "");
  if (
    formula === "" ||
    formula.length > longestFormula ||
    /[[\]|\0-\x1f]|https?:|file:|\\\\/i.test(formula)
  )
    fail(400, "External references and links are not allowed in formulas");
  for (const [, name = ""] of formula.matchAll(/([A-Za-z_][A-Za-z0-9_.]*) *\(/g))
    if (!allowedFunctions.has(name.toUpperCase()))
      fail(400, `Unsupported or unsafe formula function: ${name}`);
  return formula;
}
