// Functions that OpenDocument knows under other names, or calculates otherwise under the same.

import { isFormulaName } from "../../../../functions/families";

const prefix = "COM.MICROSOFT.";

const prefixed = new Set(
  "CONCAT IFS SWITCH TEXTJOIN RANK.EQ STDEV.P STDEV.S VAR.P VAR.S CEILING FLOOR XLOOKUP XMATCH".split(
    " ",
  ),
);

/** Both names are upper-case. */
export function openFormulaName(name: string): string {
  if (name === "FORMULATEXT") return "FORMULA";
  return prefixed.has(name) ? prefix + name : name;
}

/** A name that nobody knows stays as it is. */
export function worksheetFunctionName(written: string): string {
  const name = written.toUpperCase();
  if (name === "FORMULA") return "FORMULATEXT";
  const bare = name.startsWith(prefix) ? name.slice(prefix.length) : "";
  return isFormulaName(bare) ? bare : written;
}
