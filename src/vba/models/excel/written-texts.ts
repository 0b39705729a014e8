// Texts that a macro writes into cells. It writes numbers and dates as Americans do, whoever
// runs it, and its author may have meant them as his own country does.

import { scale } from "../../../functions/text/written-times";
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
