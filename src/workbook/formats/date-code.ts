// Tells whether a number format code shows dates or times.

const literalText = /"[^"]*"?|[\\_*]./gs;
const elapsed = /\[(h{1,2}|m{1,2}|s{1,2})\]/i;
const bracket = /\[[^\]]*\]?/g;
const noPlaceholder = /General|E[+-][0#]/gi;

export function isDateCode(code: string): boolean {
  const placeholders = code.replace(literalText, "");
  if (elapsed.test(placeholders)) return true;
  return /[ymdhsebg]|A\/P/i.test(placeholders.replace(bracket, "").replace(noPlaceholder, ""));
}
