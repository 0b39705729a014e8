// Upper and lower case as worksheet functions know them: alike in every country, and
// a text never changes its length.

/** A character whose capital would be several characters, such as "ß", stays as it is. */
export function upper(text: string): string {
  const capitals = text.toUpperCase();
  if (capitals.length === text.length) return capitals; // none is ever shorter than its letter
  return text.replace(/[a-z]+|\P{ASCII}/gu, (letters) => {
    const capitals = letters.toUpperCase();
    return capitals.length === letters.length ? capitals : letters;
  });
}

/** "ẞ" stays, and "İ" becomes a plain "i". */
export function lower(text: string): string {
  return text
    .replaceAll("İ", "I")
    .toLowerCase()
    .replaceAll("ß", (_, at: number) => text[at]!);
}

/** What SEARCH compares. The dotted capital and the dotless small i match only themselves. */
export function searchFold(text: string): string {
  return text.replace(/[^İı]+/g, upper);
}
