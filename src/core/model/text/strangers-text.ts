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

const onePiece = /[^]{1,200}/gu;

/**
 * Where the letters and words of a text are too long for a browser, in short pieces and in order.
 * It takes no time for them where each is laid out by itself, as `pieceStyle` says.
 */
export function endlessPieces(text: string): { from: number; to: number }[] {
  const kinds: typeof joinedWords = [[manyMarks, 0], ...joinedWords];
  const parts = kinds
    .flatMap(([letters, longest]) =>
      [...text.matchAll(letters)].filter(([part]) => part.length > longest),
    )
    .sort((a, b) => a.index - b.index);
  let end = 0;
  return parts.flatMap(({ 0: part, index }) => {
    const start = Math.max(index, end); // an accent may belong to both
    end = Math.max(end, index + part.length);
    return [...text.slice(start, end).matchAll(onePiece)].map(({ 0: piece, index: offset }) => ({
      from: start + offset,
      to: start + offset + piece.length,
    }));
  });
}

export const pieceStyle = "display:inline-block";

/** With these, "invoice\u202etxt.exe" looks like "invoiceexe.txt". */
const orderOverrides = /[\u202d\u202e]/g;

/** The same text reads the same in a list, on top of a letter and in the answer to it. */
export function inWrittenOrder(text: string): string {
  return text.replace(orderOverrides, "");
}

/** Some letters are blank, too. */
const gaps = /[\s\u115f\u1160\u2800\u3164\uffa0]+/g;

/** Behind a wide gap in the name of a file, nobody sees of what kind it is. */
export function withoutGaps(name: string): string {
  return name.replace(gaps, " ");
}

const longestLine = 500; // in UTF-16 units, and more than any list is wide

/** For lists, which show a line or two: laying out a title of a million words takes seconds. */
export function strangersLine(value: unknown): string {
  return strangersText(typeof value === "string" ? value.slice(0, longestLine) : "");
}

/** What servers leave out is no text, or null. */
export function strangersText(value: unknown): string {
  if (typeof value !== "string") return "";
  return withoutEndlessWords(withoutPiledMarks(inWrittenOrder(value)));
}

const mostPiled = 1_000; // marks beyond what letters have, which take a browser no time yet

/** For fields: the text itself, unless a browser can't lay it out at once. */
export function showableText(text: string): string {
  const cut = withoutPiledMarks(text);
  return withoutEndlessWords(text.length - cut.length > mostPiled ? cut : text);
}
