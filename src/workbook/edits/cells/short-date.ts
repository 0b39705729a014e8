// A short date says all with the cells around it: below Mar 26, Apr 26 is a month, and below 28-12-2026,
// 7-1 is a day. The cell shows its year like they do, since it may be another one than theirs.

import { isBlankCell } from "../../../calculation/cell-content";
import { isDateCode, isDayCode, placeholdersOf } from "../../formats/date-code";
import { localSpelling } from "../../formats/local-spelling";
import { numberFormatCode } from "../../formats/number-format";
import type { WorksheetCell } from "../../model/workbook-model";
import { type Typing, typedValue } from "./typed-value";

/** The cell itself before, and others; `heading` is the second one above. */
export type Surroundings = Partial<
  Record<"before" | "above" | "heading" | "left", WorksheetCell | undefined>
>;

/** The whole date that was meant, and the number format to show it. */
export function wholeDate(
  text: string,
  { before, above, heading, left }: Surroundings,
  typing: Typing = {},
): { text: string; code: string } | undefined {
  const [own, ...others] = [before, above, left].map((cell) => numberFormatCode(cell?.format));
  const month = /^\p{L}+\.?[ -]\d\d$/u.test(text) && [own!, ...others].find(showsMonth);
  if (month && typedValue(`1 ${text}`, typing)) return { text: `1 ${text}`, code: month };
  // Right of a day, 3-4 may be a flat, and below one that is a heading itself, the result of a match.
  // Beside its name it may be either, unless there are several days above it.
  const isInList =
    left?.type === "text"
      ? showsWholeDay(numberFormatCode(heading?.format))
      : !isBlankCell(heading);
  const code = own === "General" && isInList ? others[0]! : own!;
  const day = showsWholeDay(code) && dayOfThisYear(text, typing);
  return day ? { text: day, code } : undefined;
}

function showsMonth(code: string): boolean {
  return /^m{3,4}[- ]+y+$/i.test(code.replace(/\[[^\]]*\]|\\|;.*/g, ""));
}

function showsWholeDay(code: string): boolean {
  return isDayCode(code) && /d/i.test(placeholdersOf(code)) && showsYear(code);
}

const showsYear = (code: string) => /y/i.test(placeholdersOf(code));

/** As it can be typed into any cell. */
function dayOfThisYear(text: string, typing: Typing): string | undefined {
  const typed = typedValue(text, typing);
  if (typed) return isDateCode(typed.code ?? "") && !showsYear(typed.code!) ? text : undefined;
  const { dateSign, dateCode } = typing.spelling ?? localSpelling;
  const [, sign] = /^\d\d?([-./])\d\d?$/.exec(text.trim()) ?? [];
  if (!sign || (sign !== dateSign && sign !== "/")) return undefined;
  const parts = [text.trim(), new Date().getFullYear()];
  const isYearFirst = sign === dateSign && dateCode.startsWith("y");
  const whole = (isYearFirst ? parts.reverse() : parts).join(sign);
  return typedValue(whole, typing) ? whole : undefined;
}
