// The text of a number in a cell. Below zero, a span of time has a minus, such as -0:30, where formulas
// and other programs know no such time.

import { isElapsedCode } from "./date-code";
import { formatExcelCode } from "./format-excel-code";
import { type FormatOptions, splitSections } from "./number-formatter";

/** Fails for a code that can't be prepared or rendered. */
export function numberInCell(code: string, number: number, options?: FormatOptions): string {
  const show = (code: string, number: number) => formatExcelCode(code, number, options);
  if (number >= 0 || !isElapsedCode(code)) return show(code, number);
  const size = show(code, -number);
  if (!/[1-9]/.test(size)) return size; // less than a minute may show as zero
  const [, below = ""] = splitSections(code);
  const withOwnSign = show(below, -number);
  return /^[-−–]/.test(withOwnSign) ? withOwnSign : `-${size}`;
}
