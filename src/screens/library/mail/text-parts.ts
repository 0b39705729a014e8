const longestPart = 20_000; // in UTF-16 units

/** Cuts a long text between its lines, or between words where there is no line's end. */
export function textParts(text: string): string[] {
  const parts: string[] = [];
  let start = 0;
  while (text.length - start > longestPart) {
    const longest = text.slice(start, start + longestPart);
    const cut = Math.max(longest.lastIndexOf("\n"), 0) || longest.lastIndexOf(" ");
    const length = cut > 0 ? cut + 1 : longestPart;
    parts.push(text.slice(start, start + length).replace(/\n$/, ""));
    start += length;
  }
  return [...parts, text.slice(start)];
}
