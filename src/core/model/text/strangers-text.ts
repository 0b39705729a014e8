// Texts that strangers wrote, for places in the window itself. Browsers need time that grows
// with the square of the marks on one letter: a subject of 60,000 accents would hold them for
// minutes.

const moreMarks = /(\p{M}{20})\p{M}+/gu; // no language puts as many on one letter

export function withoutPiledMarks(text: string): string {
  return text.replace(moreMarks, "$1");
}

/** With these, "invoice\u202etxt.exe" looks like "invoiceexe.txt". */
export const orderOverrides = /[\u202d\u202e]/g;

const longestLine = 500; // in UTF-16 units, and more than any list is wide

/** For lists, which show a line or two: laying out a title of a million words takes seconds. */
export function strangersLine(value: unknown): string {
  const line = typeof value === "string" ? value.slice(0, longestLine) : "";
  return strangersText(line).replace(orderOverrides, "");
}

/** What servers leave out is no text, or null. */
export function strangersText(value: unknown): string {
  return typeof value === "string" ? withoutPiledMarks(value) : "";
}
