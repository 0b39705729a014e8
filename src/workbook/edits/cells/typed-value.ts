// What a typed text means: a number with a format that shows it as it was typed, or a Boolean.
// Only what has one meaning in the user's language is taken; all else stays text.

import { isLogicalText } from "../../../functions/arguments/logical";
import { writtenNumber, type WrittenNumber } from "../../../functions/text/written-values";
import { logicalWords } from "../../formats/date-languages";
import { localSpelling, type Spelling } from "../../formats/local-spelling";
import { isNumberText } from "../../model/number-text";
import type { CellValue } from "../../model/workbook-model";

export type Typing = {
  date1904?: boolean | undefined;
  plainResults?: boolean | undefined;
  spelling?: Spelling; // the user's own when absent
};

/** Plain numbers keep their text, so that 1.50 stays what was typed. */
export type TypedValue = { value: CellValue } & Partial<Pick<WrittenNumber, "code" | "sign">>;

export function typedValue(
  typed: string,
  { date1904 = false, spelling = localSpelling }: Typing = {},
): TypedValue | undefined {
  const text = typed.trim();
  const words = logicalWords(spelling.language); // in capitals: for Danes, sand is sand
  if (isLogicalText(text) || words.includes(text))
    return { value: text.toUpperCase() === "TRUE" || text === words[0] };
  const plain = plainNumberText(text, spelling);
  if (plain !== undefined) return { value: plain, ...(longNumber.test(plain) && { code: "0" }) };
  const written = writtenNumber(text, date1904, spelling);
  if (typeof written !== "object") return undefined;
  const { number: value, ...look } = written;
  return { value, ...look };
}

/** Cells without a format would show it with an exponent. */
const longNumber = /^-?\d{12,}$/;

/** No number holds the digits of a card, and 1E5 is an article. */
const code = /^\D*\d{16}|^\d+e\d/i;

/** Where people write 1,5, a point stands in chapters, months and times: 1.10, 10.2026 and 8.30. */
function plainNumberText(text: string, { decimalSign }: Spelling): string | undefined {
  if (code.test(text) || (decimalSign === "," && text.includes("."))) return undefined;
  const plain = text.replace(decimalSign, ".").replace(/^(-?)\./, "$10.");
  return isNumberText(plain) && Number.isFinite(Number(plain)) ? plain : undefined;
}
