// When two numbers are the same. Most decimals have no exact binary form: 0.1+0.2 differs from
// 0.3 in a digit that nobody sees. Sums, comparisons, conditions and lookups all ask here.

const lastDigits = 2 ** -48; // of a number, beyond the 15 that people see

export function isSameNumber(one: number, other: number): boolean {
  if (one === other) return true;
  const difference = Math.abs(one - other);
  const isSmall =
    difference < Math.abs(one) * lastDigits && difference < Math.abs(other) * lastDigits;
  // Large whole numbers are exact, and so is the difference between them.
  return isSmall && !(Number.isSafeInteger(one) && Number.isSafeInteger(other));
}

/**
 * Under one of these an index finds all numbers that are the same as this one. Mostly they are
 * one.
 */
export function numberKeys(number: number): number[] {
  const below = firstDigits(number * (1 - 2 * lastDigits));
  const above = firstDigits(number * (1 + 2 * lastDigits));
  return below === above ? [below] : [below, above];
}

/** The number without its last 8 bits, which the factor pushes out. */
export function firstDigits(number: number): number {
  const shifted = number * (2 ** 8 + 1);
  return Number.isFinite(shifted) ? shifted - (shifted - number) : shifted;
}
