// What Flash Fill patterns are made of: fixed texts and pieces of the source fields.
// Lengths and positions count UTF-16 code units.

export type FlashFillMode = "original" | "lower" | "upper" | "proper" | "number";

export type RunKind = "word" | "digit" | "token";

/** `at` counts from 0, and from -1 backwards from the last. */
export type FlashFillPiece<Column = number> = { column: Column; mode: FlashFillMode } & (
  | { kind: "whole" }
  | { kind: RunKind; at: number; initial?: true } // only its first character
  | { kind: "split"; separator: string; at: number }
  | { kind: "slice"; start: number; end: number | null }
);

/** A column is the place of a field in its row, or for people the letters of its column. */
export type FlashFillAtom<Column = number> =
  { kind: "literal"; value: string } | FlashFillPiece<Column>;

const runs: Record<RunKind, RegExp> = {
  word: /[\p{L}\p{M}]+/gu,
  digit: /\p{N}+/gu,
  token: /[\p{L}\p{M}\p{N}]+/gu,
};

/** The runs of a kind in a text. */
export function runsOf(text: string, kind: RunKind): string[] {
  return text.match(runs[kind]) ?? [];
}

/** The parts between separators, without white space and empty ones. */
export function splitParts(text: string, separator: string): string[] {
  return text
    .split(separator)
    .map((part) => part.trim())
    .filter((part) => part !== "");
}

/** The text that a piece takes from its field, before its mode. What isn't there is empty. */
export function piece(
  text: string,
  atom: FlashFillPiece<unknown>,
  read = { runsOf, splitParts },
): string {
  switch (atom.kind) {
    case "whole":
      return text.trim();
    case "slice":
      return text.slice(atom.start, atom.end ?? undefined);
    case "split":
      return read.splitParts(text, atom.separator).at(atom.at) ?? "";
    default: {
      const run = read.runsOf(text, atom.kind).at(atom.at) ?? "";
      return atom.initial && run ? String.fromCodePoint(run.codePointAt(0)!) : run;
    }
  }
}

const letters = /\p{L}[\p{L}\p{M}]*/gu;

/** Only this reading of a text as a number takes plain decimals without an exponent. */
const decimal = /^[+-]?(?:[0-9]+(?:\.[0-9]*)?|\.[0-9]+)$/;

export function transform(text: string, mode: FlashFillMode): string {
  switch (mode) {
    case "original":
      return text;
    case "lower":
      return text.toLowerCase();
    case "upper":
      return text.toUpperCase();
    case "proper":
      return text.toLowerCase().replace(letters, (word) => word[0].toUpperCase() + word.slice(1));
    case "number": {
      const written = text.trim();
      const number = decimal.test(written) ? Number(written) : NaN;
      return Number.isFinite(number) ? String(number) : "";
    }
  }
}
