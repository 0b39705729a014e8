/** Two digits stand for a year from 1930 to 2029. */
export function shortYear(year: number): number {
  if (year < 0 || year > 99) return year;
  return year + (year < 30 ? 2_000 : 1_900);
}
