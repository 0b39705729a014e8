// Scientific codes with text between mantissa and exponent, such as 0.00"x"E+00,
// which the formatter doesn't know.

import { compile } from "./prepared-code";

const scientific = /^((?:"[^"]*")*)0(\.([0#]+))?((?:"[^"]*")*)E([+-])([0#]+)((?:"[^"]*")*)$/;

/** The text of the value, its markers still in place; nothing for any other kind of section. */
export function scientificLiteral(section: string, value: number): string | undefined {
  const match = scientific.exec(section);
  if (!match) return undefined;
  const [, prefix, , fraction = "", infix, sign, exponentPlaces, suffix] = match;
  if (!infix && !suffix) return undefined;

  const { digits, exponent } = roundedDigits(Math.abs(value), fraction.length);
  const kept = fraction.lastIndexOf("0") + 1;
  let decimals = digits.slice(1);
  while (decimals.length > kept && decimals.endsWith("0")) decimals = decimals.slice(0, -1);

  return [
    value < 0 ? "-" : "",
    unquoted(prefix),
    digits[0],
    fraction ? `.${decimals}` : "",
    unquoted(infix),
    "E",
    exponent < 0 ? "-" : sign === "+" ? "+" : "",
    String(Math.abs(exponent)).padStart(exponentPlaces.length, "0"),
    unquoted(suffix),
  ].join("");
}

export function hasLiteralScientificCode(code: string): boolean {
  const { sections } = compile(code);
  return sections.length === 1 && scientificLiteral(sections[0], 1) !== undefined;
}

/** Rounds to 15 significant digits first, then half up to the places shown. */
function roundedDigits(value: number, places: number) {
  const [mantissa, power] = value.toExponential(14).split("e");
  const all = BigInt(mantissa.replace(".", ""));
  let exponent = value === 0 ? 0 : Number(power);

  let rounded = all * 10n ** BigInt(Math.max(0, places - 14));
  if (places < 14) {
    const unit = 10n ** BigInt(14 - places);
    rounded = all / unit + ((all % unit) * 2n >= unit ? 1n : 0n);
  }
  if (rounded >= 10n ** BigInt(places + 1)) {
    rounded /= 10n;
    exponent += 1;
  }
  return { digits: String(rounded).padStart(places + 1, "0"), exponent };
}

const unquoted = (literals: string) => literals.replaceAll('"', "");
