// What a word is, for the marks below wrong words and for the menu that has other spellings.

export type Word = {
  /** As a dictionary has it. */
  text: string;
  start: number;
  end: number;
};

/** Addresses, paths and names of code: `www.example.com`, `ada@example.com`, `/home/ada`, `is_open`. */
const noLanguage = /[@\\_]|(?<!\.)\.\p{L}{2}|(?<![\p{L}\p{M}\p{N}])[/~#]/u;

/** Letters beside a number are a unit or a code. */
const isAlone = /(?<![\p{L}\p{M}\p{N}])/u;
const letter = /[\p{L}\p{M}]/u;
/** Soft hyphens, and the signs for joined letters and directions. */
const unseen = /[\u00ad\u200c-\u200f\u2060]/u;
const apostrophe = /['’](?=\p{L})|(?<=\p{Script=Hebrew})(?:['׳]|["״](?=\p{L}))/u;
/** It stays with what it ends: “Arbeits-” is right where “Arbeits” is wrong. */
const end = /-|(?![\p{L}\p{M}\p{N}])/u;

const word = new RegExp(
  `${isAlone.source}${letter.source}(?:${[letter, unseen, apostrophe].map(({ source }) => source).join("|")})*(?:${end.source})`,
  "gu",
);

/** A capital behind another letter: an abbreviation, a name or code. */
const isName = /\p{L}\p{Lu}/u;

export function wordsOf(text: string): Word[] {
  return [...text.matchAll(/\S+/g)]
    .filter(([piece]) => !noLanguage.test(piece))
    .flatMap(({ 0: piece, index }) =>
      Array.from(piece.matchAll(word), ({ 0: found, index: at }) => ({
        text: found.replace(/[\u00ad\u200e\u200f\u2060]/g, ""),
        start: index + at,
        end: index + at + found.length,
      })),
    )
    .filter(({ text }) => /\p{L}.*\p{L}/u.test(text) && !isName.test(text));
}
