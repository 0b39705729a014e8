// Tells whether a number format code shows dates or times.

const literalText = /"[^"]*"?|[\\_*]./gs;
const elapsed = /\[(h{1,2}|m{1,2}|s{1,2})\]/i;
const bracket = /\[[^\]]*\]?/g;
const noPlaceholder = /General|E[+-][0#]/gi;

/** The code without its texts, escaped characters and spacing. */
export function placeholdersOf(code: string): string {
  return code.replace(literalText, "");
}

export function isDateCode(code: string): boolean {
  if (isElapsedCode(code)) return true;
  const placeholders = placeholdersOf(code).replace(bracket, "").replace(noPlaceholder, "");
  return /[ymdhsebg]|A\/P/i.test(placeholders);
}

/** Not a time of day or a span of time: they are the same from whatever year days count. */
export function isDayCode(code: string): boolean {
  if (!isDateCode(code) || isElapsedCode(code)) return false;
  const letters = placeholdersOf(code).replace(bracket, "");
  return /[yd]/i.test(letters) || !/[hs]/i.test(letters);
}

/** A span of time, such as the 30 hours that "[h]:mm" shows as 30:00. */
export function isElapsedCode(code: string): boolean {
  return elapsed.test(placeholdersOf(code));
}
