// Texts that a macro writes into cells and formulas. It writes numbers and dates as Americans do, whoever
// runs it, and its author may have meant them as his own country does.

import { calculatedTree } from "../../../formula/formula-tree";
import { nodesOf } from "../../../formula/tree-nodes";
import { serialDateParts } from "../../../functions/dates/date-serials";
import { scale } from "../../../functions/text/written-times";
import { writtenNumber } from "../../../functions/text/written-values";
import { parseCellInput } from "../../../workbook/edits/cells/cell-input";
import {
  americanSpelling,
  localSpelling,
  type Spelling,
} from "../../../workbook/formats/local-spelling";
import type { WorksheetCell } from "../../../workbook/model/workbook-model";

const macroSpelling: Spelling = { ...americanSpelling, language: localSpelling.language };

/** The cell with what the text stands for, unless macros and this user read two things in it, as in 1,250. */
export function cellWithText(
  text: string,
  cell: WorksheetCell,
  date1904?: boolean,
  spelling = localSpelling,
): WorksheetCell {
  const asWritten: WorksheetCell = { ...cell, value: text, type: "text" };
  if (isPartlyUnclear(text, spelling)) return asWritten;
  const read = (spelling: Spelling) => parseCellInput(text, cell, { date1904, spelling });
  const [forMacros, forUser] = [read(macroSpelling), read(spelling)];
  if (forUser.type === "text") return forMacros;
  const isSame = forMacros.type === "text" || Number(forMacros.value) === Number(forUser.value);
  return isSame ? forUser : asWritten;
}

/** 13/2/2026 is clear, but not the 12/2/2026 above it. 10.2025 may be a month where people write 1,5. */
function isPartlyUnclear(text: string, { decimalSign, isDayFirst }: Spelling): boolean {
  return (
    (isDayFirst && /^\d{1,2}([-/])\d{1,2}\1\d/.test(text)) ||
    (decimalSign === "," && (/^(0?[1-9]|1[0-2])\.(19|20)\d\d$/.test(text) || scale.test(text)))
  );
}

/** Functions that look for days in texts. */
export const readsDates = /^((count|sum|average|min|max)ifs?|datevalue)$/i;

/** Formulas can't tell which day ">=5/6/2026" means. Macros mean the sixth of May. */
export function withClearDate(condition: string): string {
  const [, sign, limit] = /^([<=>]*)(.*)$/s.exec(condition) as unknown as [string, string, string];
  if (writtenNumber(limit, false) !== "unclear date") return condition;
  const date = writtenNumber(limit, false, americanSpelling);
  if (typeof date !== "object") return condition;
  const { year, month, day } = serialDateParts(date.number);
  const written = [year, month, day].map((part) => String(part).padStart(2, "0")).join("-");
  return sign + limit.trim().replace(/^\S+/, written); // a time may follow
}

/** The same in all conditions of a formula. */
export function withClearDates(formula: string): string {
  if (!/"[<=>]*\d+[-/.]\d/.test(formula)) return formula;
  const nodes = nodesIn(formula);
  const conditions = new Set(
    nodes.flatMap((node) => (node.kind === "call" && readsDates.test(node.name) ? node.args : [])),
  );
  const texts = nodes.filter(({ kind }) => kind === "string"); // in the order of the formula
  // Names of worksheets stand in single quotation marks.
  return formula.replace(/'[^']*'|"((?:[^"]|"")*)"/g, (written, text?: string) =>
    text !== undefined && conditions.has(texts.shift()!) ? `"${withClearDate(text)}"` : written,
  );
}

function nodesIn(formula: string) {
  try {
    return [...nodesOf(calculatedTree(formula))];
  } catch {
    return []; // it is refused elsewhere
  }
}
