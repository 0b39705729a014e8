// Masks whose digits have other characters between them, such as telephone numbers.

import { vbaFailure } from "../values/failures";
import { grouped } from "./display-formats";
import { isSpecial, type MaskToken, type Section, shownText } from "./mask";
import { commasAt, isSlot, scaled } from "./numeric-mask";

/**
 * Fills a number's digits into the places of a mask section and keeps the characters that stand
 * between them. numericSlots cuts the section into prefix, integer part, fraction part and suffix,
 * and scaled rounds the number once for both parts. The integer part is then filled from the
 * right, the fraction from the left. The section needs at least one unquoted 0 or #, which
 * numericMask makes sure of before it calls.
 */
const separators = " ()+-/:";

export function numericSlots(
  numerator: bigint,
  denominator: bigint,
  tokens: Section,
  negative: boolean,
): string {
  const points = tokens.flatMap((token, at) => (isSpecial(token, ".") ? [at] : []));
  if (points.length > 1)
    throw vbaFailure("Multiple numeric VBA Format decimal points are not implemented yet.");
  const [point] = points;
  const first = tokens.findIndex(isSlot);
  const last = tokens.findLastIndex(isSlot);
  // A point before the first digit or behind the last one widens the range, and the integer or the
  // fraction part is then empty.
  const start = Math.min(first, point ?? first);
  const end = Math.max(last, point ?? last) + 1;
  const integerPart = tokens.slice(start, point ?? end);
  const fractionPart = point === undefined ? [] : tokens.slice(point + 1, last + 1);
  if (!integerPart.every(allows(`${separators},`)) || !fractionPart.every(allows(separators)))
    throw vbaFailure("This interleaved VBA numeric Format mask is not implemented yet.");

  const { precision, value } = scaled(numerator, denominator, tokens);
  // The padding keeps one digit before the point: value 5 at precision 2 becomes 005, so 0 and 05.
  const digits = String(value).padStart(precision + 1, "0");
  const whole = filledInteger(integerPart, digits.slice(0, digits.length - precision));
  const decimals = digits.slice(digits.length - precision).replace(/0+$/, "");
  const fraction = point === undefined ? "" : `.${filledFraction(fractionPart, decimals)}`;
  const afterLast = last + 1;
  const suffix = tokens.slice(Math.max(end, afterLast + commasAt(tokens, afterLast)));
  // A number that rounds to zero loses its minus.
  const sign = negative && value !== 0n ? "-" : "";
  return `${sign}${shownText(tokens.slice(0, start))}${whole}${fraction}${shownText(suffix)}`;
}

function allows(characters: string) {
  return (token: MaskToken) => token.literal || isSlot(token) || characters.includes(token.value);
}

/** From right to left. Digits without a place of their own stand in front. */
function filledInteger(tokens: Section, digits: string): string {
  const slots = tokens.filter(isSlot);
  const firstZero = slots.findIndex(({ value }) => value === "0");
  // A # behind the first 0 counts as a 0: the slots #0# need at least two digits.
  const least = firstZero < 0 ? 0 : slots.length - firstZero;
  let left = digits === "0" && least === 0 ? "" : digits.padStart(least, "0");
  let filled = "";
  for (const token of tokens.toReversed())
    if (isSlot(token)) {
      // When the digits run out, a slot adds nothing but the separators stay: under (###)
      // ###-####, 1234567 gives () 123-4567.
      filled = left.slice(-1) + filled;
      left = left.slice(0, -1);
    } else if (!isSpecial(token, ",")) filled = token.value + filled;
  return hasGrouping(tokens) ? groupedRuns(left + filled) : left + filled;
}

function hasGrouping(tokens: Section): boolean {
  const lastSlot = tokens.findLastIndex(isSlot);
  if (!tokens.slice(0, lastSlot).some((token) => isSpecial(token, ","))) return false;
  // groupedRuns sees only text and couldn't tell a quoted digit from one of the number's.
  if (tokens.some(({ literal }) => literal))
    throw vbaFailure("Interleaved numeric grouping literals are not qualified yet.");
  return true;
}

function groupedRuns(text: string): string {
  return text.replace(/\d+/g, grouped);
}

/** Zeros that were left out at an earlier # appear at the next 0. */
function filledFraction(tokens: Section, digits: string): string {
  let filled = "";
  let shown = 0;
  let place = 0;
  for (const token of tokens)
    if (!isSlot(token)) filled += token.value;
    else {
      // For the places #-0 and no digits left, # shows nothing, then 0 asks for two digits in all
      // and gives 00.
      const wanted = shown < digits.length ? shown + 1 : token.value === "0" ? place + 1 : shown;
      filled += digits.slice(shown, wanted).padEnd(wanted - shown, "0");
      shown = wanted;
      place++;
    }
  return filled;
}
