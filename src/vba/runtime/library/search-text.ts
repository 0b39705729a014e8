// Finding, replacing and splitting texts. Positions count from 1.

import { VbaError, vbaFailure, vbaLimitError } from "../values/failures";

type Charge = () => void;

const longestText = 100_000;
/**
 * Counts the last part too, the one that stands behind the last delimiter.
 */
const mostParts = 20_000;

/** Two texts, prepared for a comparison: mode 0 takes them as they are, 1 ignores case. */
export function compareStrings(one: string, other: string, mode = 0): [string, string] {
  if (mode === 0) return [one, other];
  if (mode !== 1) throw new VbaError(5);
  // Beyond ASCII, a change of case can alter the length of a text. The callers use positions found
  // in the prepared texts to cut the original ones, so both must have the same length.
  if (/[^\0-\x7f]/.test(one) || /[^\0-\x7f]/.test(other))
    throw vbaFailure("Locale-specific text collation is not implemented yet.");
  return [one.toLowerCase(), other.toLowerCase()];
}

/** Where the needle stands, or 0. Backwards, a start of -1 is the end. */
export function findText(
  haystack: string,
  needle: string,
  start = 1,
  mode = 0,
  reverse = false,
): number {
  const from = reverse && start === -1 ? haystack.length : start;
  // In an empty text the end would be position 0, which the next check refuses as an invalid
  // start.
  if (reverse && start === -1 && haystack === "") return 0;
  if (from < 1) throw new VbaError(5);
  // Backwards, `from` is the last position that the match may cover, so a needle longer than that
  // can't fit.
  if (haystack === "" || from > haystack.length || (reverse && from < needle.length)) return 0;
  if (needle === "") return from;
  const [text, sought] = compareStrings(haystack, needle, mode);
  // Looking for "abc" backwards in "abcabc" from 5 allows an index of at most 5 - 3 = 2, so the
  // second "abc", which ends at 6, is passed over and the result is 1. A miss gives -1, and so 0.
  return (
    1 + (reverse ? text.lastIndexOf(sought, from - sought.length) : text.indexOf(sought, from - 1))
  );
}

/** What stands before `start` is left out of the result. */
export function replaceText(
  expression: string,
  find: string,
  replacement: string,
  {
    start = 1,
    count = -1,
    mode = 0,
    charge = () => {},
  }: {
    start?: number;
    count?: number;
    mode?: number;
    charge?: Charge;
  } = {},
): string {
  if (start < 1 || count < -1) throw new VbaError(5);
  const work = expression.slice(start - 1);
  if (find === "" || count === 0) return work;
  // The search runs on the prepared text, but the parts are cut from `work`, so what isn't
  // replaced keeps its case.
  const [text, sought] = compareStrings(work, find, mode);
  const parts: string[] = [];
  let length = 0;
  const add = (part: string) => {
    // Counted before the part is kept, so the limit stops the work before the whole text is
    // joined.
    length += part.length;
    if (length > longestText) throw vbaLimitError("VBA text exceeds 100,000 characters.");
    parts.push(part);
  };
  let at = 0;
  for (let made = 0; count === -1 || made < count; made++) {
    charge();
    const found = text.indexOf(sought, at);
    if (found < 0) break;
    add(work.slice(at, found));
    add(replacement);
    // Goes on behind the match, so matches don't overlap and the replacement is never searched
    // itself.
    at = found + sought.length;
  }
  add(work.slice(at));
  return parts.join("");
}

export function splitText(
  expression: string,
  delimiter = " ",
  {
    limit = -1,
    mode = 0,
    charge = () => {},
  }: {
    limit?: number;
    mode?: number;
    charge?: Charge;
  } = {},
): string[] {
  if (limit < -1) throw new VbaError(5);
  if (expression === "" || limit === 0) return [];
  if (delimiter === "" || limit === 1) return [expression];
  const [text, sought] = compareStrings(expression, delimiter, mode);
  const parts: string[] = [];
  let at = 0;
  // Stops one part early, because the rest is added at the end undivided: "a b c" with a limit of
  // 2 gives "a" and "b c".
  while (limit === -1 || parts.length < limit - 1) {
    charge();
    const found = text.indexOf(sought, at);
    if (found < 0) break;
    // A match at this point would add one part and still leave the rest, which would make 20,001
    // entries.
    if (parts.length >= mostParts - 1) throw vbaLimitError("VBA array exceeds 20,000 entries.");
    parts.push(expression.slice(at, found));
    at = found + sought.length;
  }
  return [...parts, expression.slice(at)];
}
