const significantDigits = 15;

/** The value of a number as formulas write it. Digits after the fifteenth count as zeros. */
export function worksheetNumberLiteral(text: string): number {
  if (text.length <= significantDigits) return Number(text);
  const [coefficient, exponent = "0"] = text.toLowerCase().split("e");
  const [whole, fraction = ""] = coefficient!.split(".");
  const digits = (whole! + fraction).replace(/^0+/, "");
  if (digits.length <= significantDigits) return Number(text);
  const dropped = digits.length - significantDigits;
  return Number(
    `${digits.slice(0, significantDigits)}e${Number(exponent) - fraction.length + dropped}`,
  );
}
