// Words, Characters and Sentences: the units that a range touches, each as a range.

import { coerceNumeric } from "../../../runtime/values/conversions";
import { VbaError, vbaLimitError } from "../../../runtime/values/failures";
import { longNumber } from "../../../runtime/values/numbers";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { type Member, members, ownerMembers } from "../../object-kinds";
import type { DocumentRun } from "../document-run";
import { boundsOf, makeRange } from "../text/places";
import { refusalOf } from "../word-failures";
import { type TextRange, wordObject, type WordObject, type WordObjectKind } from "../word-object";
import { lowerBound, type UnitEnds } from "./division";

type UnitKind = "wordWords" | "wordCharacters" | "wordSentences";
type Collection = WordObject<UnitKind>;

/**
 * Limits enumeration only, where a range is made for each unit. `Count` and `Item` work without
 * them.
 */
const mostEnumerated = 20_000;

const unitOf = {
  wordWords: "words",
  wordCharacters: "characters",
  wordSentences: "sentences",
} as const;

/** The collections as members of a range, or of the document. */
export function unitMembers(
  documentParent: boolean,
): Record<"words" | "characters" | "sentences", Member<DocumentRun, TextRange>> {
  const of = (kind: UnitKind): Member<DocumentRun, TextRange> => ({
    // The collection holds just the range, not its units. They are looked up at each use, so a
    // collection that a macro keeps follows later edits.
    read: (_run, range) => wordObject(kind, { range, documentParent }),
  });
  return {
    words: of("wordWords"),
    characters: of("wordCharacters"),
    sentences: of("wordSentences"),
  };
}

/**
 * `Words(2)` and `Words.Item(2)` run the same function. `Parent` is the document or the range,
 * depending on where the collection was read.
 */
function collectionKind<Kind extends UnitKind>(name: string): WordObjectKind<Kind> {
  return {
    members: members<DocumentRun, WordObject<Kind>>({
      ...ownerMembers,
      parent: { read: (run, { documentParent, range }) => (documentParent ? run.document : range) },
      count: { read: (run, units) => longNumber(itemsOf(run, units).count) },
      item: { call: item, takes: ["index"] },
      first: { read: (run, units) => item(run, units, [1]) },
      last: { read: last },
    }),
    call: item,
    takes: ["index"],
    // The ranges are all made from one list of ends before any is handed out, so the number of
    // items is settled at the start.
    items(run, units) {
      const { ends, first, count } = itemsOf(run, units);
      if (count > mostEnumerated)
        throw vbaLimitError("Enumerate up to 20,000 Word units in one macro.");
      return Array.from({ length: count }, (_, at) => {
        run.tick();
        return unitRange(run, ends, first + at);
      });
    },
    refusal: refusalOf(name, " yet"),
  };
}

export const wordsKind = collectionKind<"wordWords">("Words");
export const charactersKind = collectionKind<"wordCharacters">("Characters");
export const sentencesKind = collectionKind<"wordSentences">("Sentences");

type Items = { ends: UnitEnds; first: number; count: number };

/** Units that the range touches are whole ones. A cursor touches the one that it stands in. */
function itemsOf(run: DocumentRun, { kind, range }: Collection): Items {
  const ends = run.units.endsOf(unitOf[kind]);
  const { start, end } = boundsOf(run, range);
  // A cursor behind the last end would find no unit, so it gets the last one.
  const first = Math.min(lowerBound(ends, start, false, run.tick), ends.length - 1);
  // An end that equals the range's end counts as reached, so the unit behind it is left out. With
  // words ending at 5, 7 and 12, the range 5 to 7 holds one word, and 1 to 2 holds the whole first
  // one.
  const last = start === end ? first : lowerBound(ends, end, true, run.tick);
  // Only the text of the touched units is checked, so Thai elsewhere in the story does no harm.
  if (kind === "wordWords") run.units.assertNoThai(ends[first - 1] ?? 0, ends[last]);
  return { ends, first, count: last - first + 1 };
}

function item(run: DocumentRun, units: Collection, args: readonly VbaValue[]): VbaValue {
  if (args.length !== 1 || args[0] === undefined) throw new VbaError(450);
  const { ends, first, count } = itemsOf(run, units);
  const index = coerceNumeric("long", args[0]).value;
  // Indexes count from 1 within the range, not within the story. `first` turns them into places in
  // `ends`.
  if (index < 1 || index > count)
    throw new VbaError(5941, "The requested member of the collection does not exist.");
  return unitRange(run, ends, first + index - 1);
}

/** For a cursor inside a character, the last one is the next. */
function last(run: DocumentRun, units: Collection): VbaValue {
  const { ends, first, count } = itemsOf(run, units);
  const { start, end } = boundsOf(run, units.range);
  // The cursor is inside when it lies behind the start of its character, which is where the one
  // before ends. `Count` stays 1 even so.
  const isInside =
    units.kind === "wordCharacters" && start === end && start > (ends[first - 1] ?? 0);
  const place = first + count - 1;
  return unitRange(run, ends, isInside && place + 1 < ends.length ? place + 1 : place);
}

/**
 * No unit has a start of its own: it is the end of the one before, or 0 for the first.
 */
function unitRange(run: DocumentRun, ends: UnitEnds, unit: number): VbaValue {
  return makeRange(run, { start: ends[unit - 1] ?? 0, end: ends[unit]! });
}
