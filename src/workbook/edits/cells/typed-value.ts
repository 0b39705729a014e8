// What a typed text means: a number with the format that shows it as it was typed, or a Boolean.

import { isLogicalText } from "../../../functions/arguments/logical";
import { writtenNumber } from "../../../functions/text/written-values";
import { localSpelling, type Spelling } from "../../formats/local-spelling";
import type { CellValue } from "../../model/workbook-model";

export type Typing = {
  date1904?: boolean | undefined;
  spelling?: Spelling; // the user's own when absent
};

/** Plain numbers keep their text, so that 1.50 stays what was typed, and have no code. */
export type TypedValue = { value: CellValue; code?: string };

/** Nothing for a text. */
export function typedValue(
  typed: string,
  { date1904 = false, spelling = localSpelling }: Typing = {},
): TypedValue | undefined {
  const text = typed.trim();
  if (isLogicalText(text)) return { value: text.toUpperCase() === "TRUE" };
  return writtenNumber(text, date1904, spelling);
}
