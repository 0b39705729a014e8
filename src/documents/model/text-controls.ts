// Control characters that text may not hold. Word files can carry a tab and line
// ends, and nothing else below the blank.

import { isWellFormed } from "../../core/model/text/unicode";

// Written within a function, a pattern is made anew at each call.
const textControl = /[\x00-\x08\x0b\x0c\x0e-\x1f]/;

/** Any of U+0000 to U+001F. */
export function hasControl(text: string): boolean {
  return /[\x00-\x1f]/.test(text);
}

/** Any of U+0000 to U+001F but tab, line feed and carriage return. */
export function hasTextControl(text: string): boolean {
  return textControl.test(text);
}

/** Nobody sees them, but other programs' files have them. */
export function withoutTextControls(text: string): string {
  return hasTextControl(text) ? text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f]/g, "") : text;
}

/** Well-formed text that a Word file can hold. */
export function isCleanText(value: unknown): value is string {
  return isWellFormed(value) && !hasTextControl(value);
}
