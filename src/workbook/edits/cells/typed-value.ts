// What a typed text means: a number with a format that shows it as it was typed, or a Boolean.
// Only what has one meaning in the user's language is taken; all else stays text.

import { isLogicalText } from "../../../functions/arguments/logical";
import { writtenNumber } from "../../../functions/text/written-values";
import { localSpelling, type Spelling } from "../../formats/local-spelling";
import { isNumberText } from "../../model/number-text";
import type { CellValue } from "../../model/workbook-model";

export type Typing = {
  date1904?: boolean | undefined;
  spelling?: Spelling; // the user's own when absent
};

/** Plain numbers keep their text, so that 1.50 stays what was typed. */
type TypedValue = { value: CellValue; code?: string };

export function typedValue(
  typed: string,
  { date1904 = false, spelling = localSpelling }: Typing = {},
): TypedValue | undefined {
  const text = typed.trim();
  if (isLogicalText(text)) return { value: text.toUpperCase() === "TRUE" };
  const plain = plainNumberText(text, spelling);
  if (plain !== undefined) return { value: plain };
  const written = writtenNumber(text, date1904, spelling);
  return typeof written === "object" ? { value: written.number, code: written.code } : undefined;
}

function plainNumberText(text: string, { decimalSign }: Spelling): string | undefined {
  const isGrouped = decimalSign === "," && /^-?[1-9]\d{0,2}\.\d{3}$/.test(text);
  const plain = text.replace(decimalSign, ".");
  return !isGrouped && isNumberText(plain) && Number.isFinite(Number(plain)) ? plain : undefined;
}
