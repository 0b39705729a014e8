// What is wrong with a formula that can't be read to its end, where the reading stopped.

import { wholeLines } from "./refusal";

/** Each pattern begins where the reading stopped, and may look back from there. */
const reasons: readonly [RegExp, string][] = [
  [/;/y, "Separate the parts with commas instead of semicolons."],
  [/\{/y, "A list in braces can't be calculated. Put its values into cells."],
  [/(?<=\d),\d/y, "Write decimals with a point, such as 1.5."],
  [/,/y, "Ranges joined by a comma can't be calculated. Name each of them by itself."],
  [/\$(?:[A-Z]{1,3}|\d+)(?::|(?<=:\$\w+))/iy, wholeLines],
  [
    /(?<=\d\s+)(?:\$?[A-Z]{1,3}\$?\d|'|\w+!)/iy,
    "Ranges with a space between them can't be calculated. Name the cells that they share.",
  ],
  [/(?<=(?:^|[-+*/^&=<>:])\s*)$/y, "Something is missing at the end of this formula."],
  [/\)|"|$/y, "Check the commas, quotes and parentheses of this formula."],
];

export function whyUnreadable(text: string, at: number): string {
  for (const [pattern, reason] of reasons) {
    pattern.lastIndex = at;
    if (pattern.test(text)) return reason;
  }
  return `Check this formula from ${text.slice(at, at + mostShown)} on.`;
}

const mostShown = 12; // characters
