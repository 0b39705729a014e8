// The Format function. The mask decides what the value is shown as: a named format, or a
// mask for texts, numbers or dates. A text that is no number under a number's mask, or no
// date under a date's, is shown as it is.

import { coerceNumeric } from "../values/conversions";
import { dateText, isDate } from "../values/dates";
import { VbaError, vbaFailure } from "../values/failures";
import { generalNumericText, numericText } from "../values/number-text";
import { isVbaNull, isVbaNumeric, type VbaValue } from "../values/vba-value";
import { dateMask, type WeekOptions } from "./date-mask";
import {
  assertVbaDisplayLocale,
  type DisplayOptions,
  displayNumericRatio,
  displayVbaNumber,
  type NumberFormatName,
} from "./display-formats";
import { isSpecial, type Section, sections, shownText } from "./mask";
import { numericMask, numericRoundedZero } from "./numeric-mask";
import { stringMask } from "./text-mask";

const digits = "0#";
const textPlaces = "@&";
const textControls = "!<>";
/**
 * In both cases, because the sections keep the mask as it was written; only the name looked up is
 * in lower case.
 */
const dateLetters = "cdhmnqstwyCDHMNQSTWY";

/**
 * These are masks for dateMask, not finished texts. The capitals in the medium time make it show
 * PM and not pm.
 */
const namedDates = new Map([
  ["general date", "c"],
  ["long date", "dddddd"],
  ["medium date", "dd-mmm-yy"],
  ["short date", "ddddd"],
  ["long time", "ttttt"],
  ["medium time", "h:nn AM/PM"],
  ["short time", "hh:nn"],
]);

/**
 * The grouping is passed on as an option of displayVbaNumber: -1 puts commas between the
 * thousands, 0 leaves them out.
 */
const namedNumbers = new Map<string, readonly [NumberFormatName, grouping: number]>([
  ["fixed", ["formatnumber", 0]],
  ["standard", ["formatnumber", -1]],
  ["currency", ["formatcurrency", -1]],
  ["percent", ["formatpercent", 0]],
]);

const namedTruths = new Map([
  ["yes/no", ["Yes", "No"]],
  ["true/false", ["True", "False"]],
  ["on/off", ["On", "Off"]],
]);

/**
 * Checks the locale, the style and the week options before it looks at the value, so a bad week
 * option fails even under a number's mask. Null then goes its own way, and any other value is
 * shown plainly without a mask or handed to formatted.
 */
export function formatVba(
  value: VbaValue,
  style?: VbaValue,
  firstDay?: VbaValue,
  firstWeek?: VbaValue,
  locale?: string,
): string {
  assertVbaDisplayLocale(locale);
  if (isVbaNull(style)) throw new VbaError(94);
  const weeks = { firstDay: weekOption(firstDay, 7), firstWeek: weekOption(firstWeek, 3) };
  const mask = style === undefined ? "" : plainText(style);
  const parts = sections(mask);
  // Has to come before the empty mask, since plainText raises error 94 for Null.
  if (isVbaNull(value)) return formatNull(parts);
  if (mask === "") return plainText(value);
  return orItself(value, () => formatted(value, mask.toLowerCase(), parts, weeks, locale));
}

/** 0 stands for 1. */
function weekOption(value: VbaValue, most: number): number {
  const option = value === undefined ? 1 : coerceNumeric("integer", value).value || 1;
  if (option < 1 || option > most) throw new VbaError(5);
  return option;
}

/** A text that doesn't read as the mask wants it is shown as it is. */
function orItself(value: VbaValue, format: () => string): string {
  try {
    return format();
  } catch (error) {
    // Error 6 is an overflow and 13 a type mismatch, which here mean that the text couldn't be
    // read as a number or date. Other errors, and those for values that aren't texts, go on to the
    // caller.
    const isUnread = error instanceof VbaError && (error.number === 6 || error.number === 13);
    if (typeof value === "string" && isUnread) return value;
    throw error;
  }
}

/**
 * The first special character in any section tells what kind of mask it is. Under a text mask Null
 * takes the second section, so @;"none" gives none; under a date mask it gives nothing. A number
 * mask shows Null only if it has four sections, the last being filled in with 0.
 */
function formatNull(parts: readonly Section[]): string {
  const known = `${digits}%${textPlaces}${textControls}${dateLetters}`;
  const first = parts.flat().find((token) => isSpecial(token, known));
  if (first && isSpecial(first, textPlaces + textControls)) return stringMask("", parts[1] ?? []);
  if (first && isSpecial(first, dateLetters)) return "";
  return parts.length === 4 ? numericMask(0n, 1n, parts[3]!, false) : "";
}

/**
 * Finds the kind of the mask, and the order of the tests is the rule. Names come before the
 * letters they consist of: fixed or scientific would otherwise pass for a date mask because of its
 * d or s. Text places win over digits, and digits over date letters. Only the first section is
 * asked for these.
 */
function formatted(
  value: VbaValue,
  name: string,
  parts: readonly Section[],
  weeks: WeekOptions,
  locale: string | undefined,
): string {
  const first = parts[0]!;
  const has = (characters: string) => first.some((token) => isSpecial(token, characters));
  if (name === "general number") return generalFormatText(value);
  const number = namedNumbers.get(name);
  if (number) return namedNumber(value, number, locale);
  const words = namedTruths.get(name);
  if (words) return words[isTrue(value) ? 0 : 1]!;
  if (has(digits) && parts.flat().some((token) => isSpecial(token, "[]")))
    throw vbaFailure(
      "Unescaped numeric VBA Format brackets are not implemented; quote or escape literal brackets.",
    );
  const date = namedDates.get(name);
  if (date) return dateMask(value, sections(date)[0]!, weeks, locale);
  // The controls !, < and > make it a text mask only where neither digits nor date letters stand
  // beside them.
  if (has(textPlaces) || (has(textControls) && !has(digits) && !has(dateLetters)))
    return formatText(plainText(value), parts);
  if (name === "scientific") return scientific(value);
  if (has(digits)) return formatNumber(value, parts);
  // A mask without any special character shows its own first section, whatever the value is.
  return has(dateLetters) ? dateMask(value, first, weeks, locale) : shownText(first);
}

/**
 * An empty text has no use for a lone section and gives nothing; of two sections it takes the
 * second.
 */
function formatText(text: string, parts: readonly Section[]): string {
  if (text === "" && parts.length === 1) return "";
  return stringMask(text, text === "" && parts.length === 2 ? parts[1]! : parts[0]!);
}

// --- Numbers --------------------------------------------------------------------

/** A value that shows as zero has no sign. */
function namedNumber(
  value: VbaValue,
  [name, grouping]: readonly [NumberFormatName, number],
  locale: string | undefined,
): string {
  const [numerator, denominator] = displayNumericRatio(value);
  const [mask] = sections(name === "formatpercent" ? "0.00%" : "0.00");
  // Tested beforehand because displayVbaNumber decides the sign before it rounds: -0.001 would
  // come out as -0.00. The percent mask is needed for its own scale, where 0.001 is 0.10% and not
  // zero.
  const isZero = numericRoundedZero(magnitude(numerator), denominator, mask!);
  // Two places, a leading digit, and -2 for the default parentheses. That is why a negative
  // currency shows as ($1,234.57) and a negative fixed number with a minus.
  const options: DisplayOptions = [2, -1, -2, grouping];
  return displayVbaNumber(name, isZero ? 0 : value, options, locale);
}

const magnitude = (number: bigint) => (number < 0n ? -number : number);

function scientific(value: VbaValue): string {
  const [numerator, denominator] = displayNumericRatio(value);
  const [mask] = sections("0.00E+00");
  return numericMask(magnitude(numerator), denominator, mask!, numerator < 0n);
}

/** The second section is for negative numbers, the third for zero. */
function formatNumber(value: VbaValue, [first, second, third]: readonly Section[]): string {
  const [numerator, denominator] = displayNumericRatio(value);
  // A third section that is missing or empty leaves zero to the first.
  const zero = third?.length ? third : first!;
  const chosen = numerator < 0n && second?.length ? second : numerator === 0n ? zero : first!;
  // Rounding is judged by the section chosen for the unrounded value. With 0;(0);zero, -0.4 first
  // picks (0), rounds to zero there, and is then shown by the third section as zero.
  if (numericRoundedZero(magnitude(numerator), denominator, chosen))
    return numericMask(0n, 1n, zero, false);
  // The second section writes its own sign, so -5 under 0;(0) is (5). A minus is added only if a
  // negative number had to fall back on the first.
  const automaticSign = numerator < 0n && chosen === first;
  return numericMask(magnitude(numerator), denominator, chosen, automaticSign);
}

function isTrue(value: VbaValue): boolean {
  // Only true and false get past the pattern, so a length of 4 means true. Other texts have to
  // read as numbers.
  if (typeof value === "string" && /^(true|false)$/i.test(value)) return value.length === 4;
  return displayNumericRatio(value)[0] !== 0n;
}

/** The value as Format shows it without a mask. */
function plainText(value: VbaValue): string {
  if (typeof value === "string") return value;
  if (value === undefined) return "";
  if (typeof value === "boolean") return value ? "True" : "False";
  if (isVbaNull(value)) throw new VbaError(94);
  if (isDate(value)) return dateText(value);
  if (typeof value === "number") return generalNumericText(value);
  if (isVbaNumeric(value)) return numericText(value);
  throw new VbaError(13);
}

/**
 * One digit, perhaps decimals, and a negative exponent. Large numbers such as 1E+20 don't match
 * and keep their form.
 */
const smallForm = /^(-?)(\d)(?:\.(\d+))?E-(\d+)$/;

/** Small numbers are written out, as far as their digits go. */
function generalFormatText(value: VbaValue): string {
  if (value === undefined) return "";
  const number = isVbaNumeric(value) ? value : coerceNumeric("double", value);
  const text = numericText(number);
  const [, sign, first, rest = "", power] = smallForm.exec(text) ?? [];
  const exponent = Number(power);
  // Without a match first is undefined, and the text is returned before the exponent, then NaN, is
  // put to use. Smaller numbers than the limit, 7 for a single and 15 otherwise, stay in E
  // notation.
  if (!first || exponent > (number.kind === "single" ? 7 : 15)) return text;
  // For 1.2E-5 the exponent gives four zeros, then come 1 and 2: 0.000012.
  return `${sign}0.${"0".repeat(exponent - 1)}${first}${rest}`;
}
