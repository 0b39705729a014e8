/** What a number format code says besides the texts, colours and languages in it. */
export function withoutTexts(code: string): string {
  return code.replace(/"[^"]*"|\[[^\]]*\]|\\./g, "");
}
