// The fonts that stand in for the usual Office fonts where those are missing. They
// are as wide, so that lines break at the same words.

const fallbacks = new Map([
  ["times new roman", ["Tamwick Liberation Serif", "serif"]],
  ["arial", ["Tamwick Liberation Sans", "sans-serif"]],
  ["calibri", ["Carlito", "Tamwick Liberation Sans", "sans-serif"]],
  ["cambria", ["Caladea", "Tamwick Liberation Serif", "serif"]],
  ["courier new", ["Tamwick Liberation Mono", "monospace"]],
]);

/** A CSS font-family list. The last fallback is a generic family, which takes no quotes. */
export function documentFontFamily(family?: string | null): string {
  const name = family || "Arial";
  const others = fallbacks.get(name.toLowerCase()) ?? [];
  return [name, ...others]
    .map((font, i) => (i > 0 && i === others.length ? font : JSON.stringify(font)))
    .join(",");
}
