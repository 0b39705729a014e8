// Takes a written day apart as it stands: 12/1/2026, 5. März 2026, 2026年3月5日. Whoever asks says which of
// its numbers is the month, and judges whether all is written as it should be.

import { type DateName, type DatePart, type DatePiece, datePieces } from "./date-words";

export type DayParts = {
  /** With 9 for each number, M for a month in words and u for other words: "9/9/9", "M 9, 9", "9u9u9u". */
  shape: string;
  numbers: readonly string[];
  order?: readonly DatePart[]; // of the numbers, where their units tell
  month?: DateName | undefined;
  weekday?: DateName | undefined; // before or behind all else
  pieces: readonly DatePiece[];
  isEnglish: boolean;
};

const longest = 60; // characters
const english = "en-GB"; // knows "Sept", too

/** With words of this language, or English ones. */
export function dayParts(text: string, language = english): DayParts | undefined {
  if (text.length > longest) return undefined;
  const written = text.replace(/\s/g, " ");
  const isOwn = !language.startsWith("en") && /\p{L}/u.test(written);
  return (isOwn ? partsIn(written, language) : undefined) ?? partsIn(written, english);
}

const letters = {
  number: "9",
  month: "M",
  weekday: "W",
  unit: "u",
  other: "u",
  ordinal: "",
} as const;
const dayShape = /^[9Mu](?:(?:-|\/|[.,]{0,2} ?)[9Mu])+\.?$/;

function partsIn(text: string, language: string): DayParts | undefined {
  const pieces = datePieces(text, language);
  const shape = pieces
    ?.map(({ kind, text }) => (kind === "sign" ? text.replace("،", ",") : letters[kind]))
    .join("")
    .replace(/^W\.?,? |,? ?W$/, "");
  // MARCH1 is a code.
  if (!pieces || !dayShape.test(shape!) || /9M|M9|M.*M/.test(shape!)) return undefined;
  const nameOf = (wanted: "month" | "weekday") => pieces.find(({ kind }) => kind === wanted)?.name;
  const order = pieces.flatMap(({ kind }, at) =>
    kind === "number" ? (pieces[at + 1]?.unitOf ?? []) : [],
  );
  const numbers = pieces.flatMap(({ kind, text }) => (kind === "number" ? text : []));
  if (numbers.some(({ length }) => length === 3 || length > 4)) return undefined;
  return {
    shape: shape!,
    numbers,
    ...(order.length === numbers.length && { order }),
    ...{ month: nameOf("month"), weekday: nameOf("weekday"), pieces },
    isEnglish: language === english,
  };
}

export type DigitsOfDay = {
  numbers: readonly string[];
  sign: string; // between them: a hyphen, a slash, a comma, or a point with or without a blank
  end: string; // behind the last one, as in Croatia and Bulgaria
};

/** Of a whole date in digits. */
export function digitsOfDay({ shape, numbers }: DayParts): DigitsOfDay | undefined {
  const [, sign, end = ""] = /^9([-/,]|\. ?)9(?:\1)9((?: u)?\.?)$/.exec(shape) ?? [];
  return sign ? { numbers, sign, end } : undefined;
}
