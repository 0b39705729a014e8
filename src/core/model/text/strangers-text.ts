// Texts that strangers wrote, for places in the window itself. Browsers need time that grows
// with the square of what they take for one letter or one word: a subject of 60,000 accents
// would hold them for minutes.

/** What stands on the letter before it: accents, tones of skin, and the Thai and Lao "am". */
const mark = String.raw`[\p{M}\p{Emoji_Modifier}\u0e33\u0eb3]`;
const moreMarks = new RegExp(`(${mark}{20})${mark}+`, "gu"); // no language puts as many on one letter

export function withoutPiledMarks(text: string): string {
  return text.replace(moreMarks, "$1");
}

/** Scripts whose letters change with their neighbours, and their longest words in UTF-16 units. */
const joinedWords: [letters: RegExp, longest: number][] = [
  [/[\u0590-\u08ff\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]+/gu, 1_000],
  // Many of these languages have no blanks between their words.
  [/[\u0900-\u1cff\ua800-\uabff\u{11000}-\u{11fff}]+/gu, 10_000],
];

/** Thin blanks part what is longer than any word. */
function withoutEndlessWords(text: string): string {
  return joinedWords.reduce(
    (parted, [letters, longest]) =>
      parted.replace(letters, (word) =>
        word.length <= longest ? word : word.replace(/[^]{100}/gu, "$&\u200a"),
      ),
    text,
  );
}

const manyMarks = new RegExp(`${mark}{100,}`, "gu");

/** The letters and words of a text that are too long for a browser, by their places in it. */
export function endlessParts(text: string): { from: number; to: number }[] {
  const kinds: typeof joinedWords = [[manyMarks, 0], ...joinedWords];
  return kinds.flatMap(([letters, longest]) =>
    [...text.matchAll(letters)]
      .filter(([part]) => part.length > longest)
      .map(({ 0: part, index }) => ({ from: index, to: index + part.length })),
  );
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
  return typeof value === "string" ? withoutEndlessWords(withoutPiledMarks(value)) : "";
}

const mostPiled = 1_000; // marks beyond what letters have, which take a browser no time yet

/** For editors: the text itself, unless a browser can't lay it out at once. */
export function showableText(text: string): string {
  const cut = withoutPiledMarks(text);
  return withoutEndlessWords(text.length - cut.length > mostPiled ? cut : text);
}
