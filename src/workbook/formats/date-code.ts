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
  const placeholders = placeholdersOf(code);
  if (elapsed.test(placeholders)) return true;
  return /[ymdhsebg]|A\/P/i.test(placeholders.replace(bracket, "").replace(noPlaceholder, ""));
}
