// The pieces that could take part in a Flash Fill pattern: those whose text stands in
// the output of every example. Their order decides between pieces that always give the
// same text, and their costs decide between patterns.

import {
  type FlashFillMode,
  type FlashFillPiece,
  piece,
  type RunKind,
  runsOf,
  splitParts,
  transform,
} from "./atoms";
import type { FlashFillBudget } from "./budget";
import type { FlashFillExample } from "./pattern";

/**
 * The search in pattern.ts uses a candidate directly as an edge: the text at each index is
 * compared with the output of the example at that index.
 */
export type Candidate = {
  atom: FlashFillPiece;
  cost: number;
  texts: string[]; // one for each example
};

/**
 * Counts distinct text combinations over all columns, not pieces tried. One more than this throws
 * instead of being dropped.
 */
const mostKept = 4_096;
const longestSlice = 24;

/**
 * The two lists below are cut from the front of this one, so a new order would change which modes
 * they hold.
 */
const modes: readonly FlashFillMode[] = ["original", "lower", "upper", "proper", "number"];
const textModes = modes.slice(0, 4);
const caseModes = modes.slice(0, 3);
const runKinds: readonly RunKind[] = ["word", "digit", "token"];
const places = [0, -1, 1, -2, 2, -3, 3, 4, 5, 6, 7];
const initialPlaces = [0, -1, 1, 2, 3];
const separators = [" ", ",", "-", "_", "/", "\\", ".", ":", "@", "|", ";"];

/**
 * Needs at least one example, which the caller checks. Only columns of the first example are
 * tried, and a field that a later example lacks is read as empty.
 */
export function candidates(
  examples: readonly FlashFillExample[],
  budget: FlashFillBudget,
): Candidate[] {
  const kept = new Map<string, Candidate>(); // by their texts
  examples[0].fields.forEach((firstField, column) => {
    const fields = examples.map((example) => example.fields[column] ?? "");
    const read = rememberedParts();
    for (const [atom, cost] of pieces(firstField, column)) {
      budget.step();
      const texts = fields.map((field) => transform(piece(field, atom, read), atom.mode));
      budget.text(texts.reduce((length, text) => length + text.length, 0));
      // An empty text would not carry the search forward, which relies on every atom advancing the
      // first output. Whether a text stands at the right place is tested later, state by state.
      if (texts.some((text, at) => text === "" || !examples[at].output.includes(text))) continue;
      // The lengths keep keys apart: "a", "bc" gives 1:a2:bc, while "ab", "c" gives 2:ab1:c.
      const key = texts.map((text) => `${text.length}:${text}`).join("");
      // The earlier piece stays even if it costs more: a lower-case run at place 0 costs 32 and
      // shuts out an unchanged one at place -1 for 25.
      if (kept.has(key)) continue;
      if (kept.size === mostKept)
        throw new Error(
          "Flash Fill examples have too many possible patterns. Add a more specific example.",
        );
      kept.set(key, { atom, cost, texts });
    }
  });
  return [...kept.values()];
}

/** Every piece of a field with its cost. Only separators in the first example's field count. */
function* pieces(field: string, column: number): Iterable<[FlashFillPiece, number]> {
  const changed = (mode: FlashFillMode) => (mode === "original" ? 0 : 8);
  const backwards = (at: number) => (at < 0 ? 1 : 0);

  for (const mode of modes) yield [{ kind: "whole", column, mode }, 10 + changed(mode)];
  for (const kind of runKinds)
    for (const at of places)
      for (const mode of modes)
        yield [{ kind, column, at, mode }, 24 + changed(mode) + backwards(at)];
  for (const separator of separators.filter((separator) => field.includes(separator)))
    for (const at of places)
      for (const mode of textModes)
        yield [{ kind: "split", column, separator, at, mode }, 26 + changed(mode) + backwards(at)];
  for (const at of initialPlaces)
    for (const mode of caseModes)
      yield [{ kind: "word", column, at, initial: true, mode }, 40 + changed(mode) + backwards(at)];
  const longest = Math.min(field.length, longestSlice);
  // The hundredths favour shorter slices without upsetting the kinds: an unchanged slice from the
  // start costs at most 70.24, one from the end at least 72.01.
  for (const mode of caseModes) {
    for (let start = 0; start < longest; start++)
      for (let length = 1; length <= Math.min(longestSlice, field.length - start); length++)
        yield [
          { kind: "slice", column, start, end: start + length, mode },
          70 + changed(mode) + length / 100,
        ];
    for (let length = 1; length <= longest; length++)
      yield [
        { kind: "slice", column, start: -length, end: null, mode },
        72 + changed(mode) + length / 100,
      ];
  }
}

/** Cuts each field only once in each way, however many pieces are taken from it. */
function rememberedParts(): { runsOf: typeof runsOf; splitParts: typeof splitParts } {
  const remembered = <By extends string>(cut: (text: string, by: By) => string[]) => {
    const known = new Map<string, string[]>();
    return (text: string, by: By) => {
      // Joining without a mark between is unambiguous only because separators are single
      // characters and no run kind begins with another.
      const key = by + text;
      let parts = known.get(key);
      if (!parts) known.set(key, (parts = cut(text, by)));
      // Later pieces get this same array, so nobody may change it.
      return parts;
    };
  };
  return { runsOf: remembered(runsOf), splitParts: remembered(splitParts) };
}
