// Val reads the number at the beginning of a text. Blanks don't count, and a character
// behind the number may declare its type, which bounds it.

import { coerceNumeric } from "../values/conversions";
import { VbaError, vbaFailure, vbaLimitError } from "../values/failures";
import { overflow } from "../values/numbers";

const longestText = 100_000;
/**
 * The whole part of the largest Currency amount.
 */
const largestCurrency = 922_337_203_685_477n;

export function vbaVal(source: string): number {
  if (source.length > longestText) throw vbaLimitError("VBA text exceeds 100,000 characters.");
  // Blanks go everywhere, even between digits, so "1 2 3" reads as 123.
  const text = source.replace(/[ \t\r\n]+/g, "");
  return /^&[ho]/i.test(text) ? radixVal(text) : decimalVal(text);
}

// --- Hexadecimal and octal ------------------------------------------------------

function radixVal(text: string): number {
  const isHex = /^&h/i.test(text);
  const [run = ""] = (isHex ? /^[\da-f]*/i : /^[0-7]*/).exec(text.slice(2)) ?? [];
  // The character right behind the digits. One that declares no type is treated as if there were
  // none.
  const suffix = text[2 + run.length];
  const digits = run.replace(/^0+/, "");
  if (digits === "") return 0;
  // Limits the digits before they are converted. 22 octal digits can still hold 66 bits, so the
  // value is checked once more below.
  if (digits.length > (isHex ? 16 : 22)) overflow();
  const value = BigInt(`${isHex ? "0x" : "0o"}${digits}`);
  if (value >= 2n ** 64n) overflow();
  if (suffix === "@" && !isHex && digits.length > 16)
    throw vbaFailure(
      "Wide octal Val Currency conversion is not implemented pending independent verification.",
    );
  return Number(bounded(signedAs(value, suffix), suffix));
}

/** The number that the bits stand for, which depends on the type. */
function signedAs(value: bigint, suffix: string | undefined): bigint {
  // The narrowest of 16, 32 and 64 bits that holds the value. Its highest bit may then act as a
  // sign.
  const width = value <= 0xffffn ? 16 : value <= 0xffffffffn ? 32 : 64;
  switch (suffix) {
    case "^":
      return BigInt.asIntN(64, value);
    case "!":
    case "#":
      // Floats read at least 32 bits, so `&HFFFF#` is 65,535, while `&HFFFF` without a suffix is
      // -1.
      return BigInt.asIntN(Math.max(width, 32), value);
    case "@":
      return width === 64 ? value : BigInt.asIntN(32, value);
    case "&":
      return BigInt.asIntN(32, value);
    case "%":
      return BigInt.asIntN(width === 64 ? 16 : width, value);
  }
  // Without a suffix, a wide number keeps its low 32 bits. If these fit in 16 bits they are read
  // as an Integer once more: `&H10000FFFF` leaves 65,535, which becomes -1.
  const result = BigInt.asIntN(Math.min(width, 32), value);
  return result >= 0n && result <= 0xffffn ? BigInt.asIntN(16, result) : result;
}

/**
 * Runs after the sign has been settled. An Integer gets its range check from `coerceNumeric`,
 * Currency from the largest whole amount.
 */
function bounded(value: bigint, suffix: string | undefined): bigint {
  const magnitude = value < 0n ? -value : value;
  if (suffix === "%") return BigInt(coerceNumeric("integer", Number(value)).value);
  return suffix === "@" && magnitude > largestCurrency ? overflow() : value;
}

// --- Decimal --------------------------------------------------------------------

const decimalForm = /^([+-]?)(\d*)(?:(\.)(\d*))?(?:([ed])([+-]?\d*))?/i;

function decimalVal(text: string): number {
  // Every part of the form is optional, so it matches any text, if only with nothing.
  const [written, sign = "", whole = "", point, fraction = "", letter, power = ""] =
    decimalForm.exec(text)!;
  if (whole + fraction === "") return 0;
  // An exponent without digits, as in "1e" or "1e+", counts as 0.
  const exponent = /\d/.test(power) ? Number(power) : 0;
  if (exponent > 308) overflow();
  const digits = (whole + fraction).replace(/^0+/, "");
  const significant = withoutLastZeros(digits);
  // The power of ten that belongs to the significant digits. "12.50e3" has the digits 1250, of
  // which 125 are significant, and a shift of 3 - 2 + 1 = 2, so it is 125 times 100.
  const shift = exponent - fraction.length + (digits.length - significant.length);
  const suffix = text[written.length];
  const exact = suffix && "%&^@".includes(suffix);
  const typed = exact ? typedVal(sign, significant, shift, suffix) : undefined;
  if (typed !== undefined) return typed;
  if (significant === "" && (shift >= 256 || (shift >= -324 && shift <= -256)))
    throw vbaFailure(
      "Large-exponent zero Val conversion is not implemented pending independent verification.",
    );
  // Put together again because `Number` knows neither "d" as the exponent's letter nor an exponent
  // without digits.
  const number = Number(
    `${sign}${whole || "0"}${point ? `.${fraction}` : ""}${letter ? `e${exponent}` : ""}`,
  );
  return Number.isFinite(number) ? number : overflow();
}

/** A pattern would look at all zeros again from each of them. */
function withoutLastZeros(digits: string): string {
  let end = digits.length;
  while (digits[end - 1] === "0") end--;
  return digits.slice(0, end);
}

/** A number of an exact type; nothing when the general reading gives its value. */
function typedVal(sign: string, digits: string, shift: number, suffix: string): number | undefined {
  // Currency is worked out in ten-thousandths, so it may have four decimal places, and the other
  // exact types none.
  const scale = suffix === "@" ? 4 : 0;
  if (digits !== "") {
    if (shift < -scale) throw new VbaError(13); // a fraction that the type can't hold
    // Refuses a large exponent before the power of ten is computed.
    if (shift + scale >= (scale ? 19 : 20) || digits.length > 20) overflow();
  }
  // "1.5@" is 15 times 10 to the power of -1 + 4, or 15,000 ten-thousandths. Zero is set apart
  // because its shift is unchecked, and a big integer can't take a negative exponent.
  const magnitude = digits === "" ? 0n : BigInt(digits) * 10n ** BigInt(shift + scale);
  const integer = sign === "-" ? -magnitude : magnitude;
  if (suffix === "%") return coerceNumeric("integer", String(integer)).value;
  if (suffix === "&") return coerceNumeric("long", String(integer)).value;
  if (suffix === "^") {
    if (integer < -(2n ** 64n - 1n) || integer > 2n ** 63n - 1n) overflow();
    return Number(BigInt.asIntN(64, integer));
  }
  // An amount that changes when cut to 64 signed bits doesn't fit in a Currency.
  if (integer !== BigInt.asIntN(64, integer)) overflow();
  // Zero is answered here, which also drops a minus sign. Any other amount has passed its checks
  // and is left to the general reading in `decimalVal`.
  return integer === 0n ? 0 : undefined;
}
