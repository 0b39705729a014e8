// Words as a word processor counts them: runs of letters of one kind, with the spaces behind
// them. Punctuation, and the end of a paragraph, are words, too.

export const spaces = String.raw` \u00a0\u3000`;
const controls = String.raw`\t\v\n\r`;

/** The first kind that a character belongs to is its own. */
const letterKinds = [
  String.raw`\p{Script=Thai}`,
  String.raw`\p{Script=Han}`,
  String.raw`\p{Script=Hiragana}`,
  String.raw`\p{Script=Katakana}`,
  String.raw`\p{Script=Hangul}`,
  String.raw`(?=[\uff10-\uff5a])[\p{L}\p{M}\p{N}]`,
  String.raw`[\p{L}\p{M}\p{N}'’\u200c\u200d\u{1f000}-\u{10ffff}]|\p{Extended_Pictographic}(?=\ufe0f)`,
  String.raw`[^]`, // punctuation
];

const kinds = letterKinds.map((kind, at) => {
  const others = [`[${controls}${spaces}]`, ...letterKinds.slice(0, at)];
  return `(?:(?!${others.join("|")})(?:${kind}))+`;
});
const word = new RegExp(`[${controls}]|[${spaces}]+|(?:${kinds.join("|")})[${spaces}]*`, "gu");

/** Where each word ends. `tick` charges for every 256 of them. */
export function wordLexicalUnits(text: string, tick: () => void): number[] {
  const ends: number[] = [];
  for (const { index, 0: match } of text.matchAll(word)) {
    if (ends.length % 256 === 0) tick();
    ends.push(index + match.length);
  }
  tick();
  return ends;
}

export const hasThai = (text: string) => /\p{Script=Thai}/u.test(text);
