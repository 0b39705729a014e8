// Move, MoveStart and MoveEnd: ranges go by characters, words, sentences or paragraphs.

import { vbaFailure } from "../../../runtime/values/failures";
import { longNumber } from "../../../runtime/values/numbers";
import type { DocumentRun } from "../document-run";
import { boundsOf, place } from "../text/places";
import type { Span, TextRange, WordMember } from "../word-object";
import { wholeNumber } from "../word-values";
import { lowerBound, type UnitEnds } from "./division";
import type { UnitName } from "./text-units";

/** By the number that macros give, from 1. */
const unitNames: readonly UnitName[] = ["characters", "words", "sentences", "paragraphs"];

export const movementMembers: Record<string, WordMember> = {
  move: movement((run, range, unit, count) => {
    if (count === 0) return 0;
    const last = run.story.text.length - 1;
    const all = run.units.endsOf(unit);
    const steps = { ends: cutAt(all, last), last, tick: run.tick };
    const towardsStart = count < 0 && unit !== "characters";
    const { position, moved } = moveWordRange(steps, boundsOf(run, range), count, (point) =>
      unitEdge(all, point, towardsStart),
    );
    place(run, range, position, position);
    return moved;
  }),
  movestart: movement((run, range, unit, count) => {
    const last = run.story.text.length - 1;
    const { start, end } = boundsOf(run, range);
    const steps = { ends: cutAt(run.units.endsOf(unit), last), last, tick: run.tick };
    const { position, moved } = moveWordCharacters(steps, start, count);
    place(run, range, position, Math.max(position, end));
    return moved;
  }),
  moveend: movement((run, range, unit, count) => {
    const { start, end } = boundsOf(run, range);
    const steps = {
      ends: run.units.endsOf(unit),
      last: run.story.text.length,
      tick: run.tick,
    };
    const { position, moved } = moveWordCharacters(steps, end, count);
    place(run, range, Math.min(start, position), position);
    return moved;
  }),
};

type Move = (run: DocumentRun, range: TextRange, unit: UnitName, count: number) => number;

function movement(move: Move): WordMember {
  return {
    call(run, range, [unitGiven = 1, countGiven = 1]) {
      const unit = typeof unitGiven === "number" ? unitNames[unitGiven - 1] : undefined;
      if (!unit)
        throw vbaFailure(
          "Word movement units other than wdCharacter, wdWord, wdSentence and wdParagraph are not implemented yet.",
        );
      const count = wholeNumber(countGiven);
      if (unit === "words") run.units.assertNoThai();
      return longNumber(move(run, range, unit, count));
    },
    takes: ["unit", "count"],
  };
}

/** The units without what lies behind the place: moves pass no place but the last one. */
function cutAt(ends: UnitEnds, place: number): UnitEnds {
  if (ends.at(-2) === place) return ends;
  const whole = ends.subarray(0, lowerBound(ends, place, true));
  return (whole.at(-1) ?? 0) < place ? Uint32Array.from([...whole, place]) : whole;
}

export type Steps = { ends: UnitEnds; last: number; tick: () => void };
type Moved = { position: number; moved: number };

/** Forward to the ends of units, and never behind the last place; backward to their starts. */
export function moveWordCharacters(
  { ends, last, tick }: Steps,
  position: number,
  count: number,
): Moved {
  if (count > 0) {
    const first = lowerBound(ends, position, false, tick);
    const moved = Math.min(count, Math.max(0, lowerBound(ends, last, false, tick) - first));
    return { position: moved === 0 ? position : ends[first + moved - 1]!, moved };
  }
  // As many units start in front of the position.
  const before =
    position === 0 ? 0 : Math.min(ends.length, lowerBound(ends, position, true, tick) + 1);
  const moved = Math.min(-count, before);
  return {
    position: moved === 0 ? position : (ends[before - moved - 1] ?? 0),
    moved: moved === 0 ? 0 : -moved,
  };
}

/** A range that covers text first collapses in the direction of the move: that is one unit. */
function moveWordRange(
  steps: Steps,
  { start, end }: Span,
  count: number,
  edgeOf: (point: number) => number,
): Moved {
  const { last } = steps;
  if (start === end)
    return moveWordCharacters(steps, count > 0 ? Math.min(start, last) : start, count);
  const direction = Math.sign(count);
  const edge = Math.min(edgeOf(count > 0 ? Math.min(end, last) : start), last);
  const { position, moved } = moveWordCharacters(steps, edge, count - direction);
  return { position, moved: moved + direction };
}

/** The position, or the end or start of the unit that it lies inside. */
function unitEdge(ends: UnitEnds, position: number, towardsStart: boolean): number {
  const unit = lowerBound(ends, position, true);
  if (position === 0 || ends[unit] === position) return position;
  return towardsStart ? (ends[unit - 1] ?? 0) : (ends[unit] ?? position);
}
