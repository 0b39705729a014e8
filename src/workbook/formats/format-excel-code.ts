// Shows a value with a number format code, exactly as its cell shows it.

import { isDateCode } from "./date-code";
import { outsideCalendar, showValue, type FormatOptions } from "./number-formatter";
import { compile } from "./prepared-code";
import { scientificLiteral } from "./scientific-literal";

/** Fails for a code that can't be prepared or rendered. */
export function formatExcelCode(code: string, value: unknown, options: FormatOptions = {}): string {
  if (typeof value !== "number") return showValue(code, value, options);

  const { format, sections, numeric, expand } = compile(code);
  const first = sections[0];
  if (sections.length === 1) {
    const text = scientificLiteral(first, value);
    if (text !== undefined) return expand(text);
  }
  const showsOwnSign = numeric > 1 || /\[[<>=]/.test(first) || /^general$/i.test(first);
  if (value < 0 && !showsOwnSign) return showNegative();
  return expand(fillBlankFraction(first, showValue(format, value, options)));

  function showNegative(): string {
    const show = (number: number) => showValue(first, number, options);
    if (/^\[(h{1,2}|m{1,2}|s{1,2})\]$/i.test(first)) return `-${expand(show(-(value as number)))}`;
    if (isDateCode(first)) return outsideCalendar;

    const text = fillBlankFraction(first, show(-(value as number)));
    const looksLikeZero = text === fillBlankFraction(first, show(0)) && !first.includes("/");
    return looksLikeZero ? expand(text) : `-${expand(text)}`;
  }
}

/** A fraction such as # ?/8 has no place for a lone zero, and would show nothing. */
function fillBlankFraction(section: string, text: string): string {
  const isBlankFraction = /^#+\s+\?+\/\d+$/.test(section) && text.trim() === "";
  return isBlankFraction ? `0${text}` : text;
}
