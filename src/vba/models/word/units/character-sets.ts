// MoveWhile and MoveUntil with their relatives: ranges go over characters of a set, or up to
// the first of them.

import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import { longNumber } from "../../../runtime/values/numbers";
import type { DocumentRun } from "../document-run";
import { boundsOf, place } from "../text/places";
import type { TextRange, WordMember } from "../word-object";
import { textOf, wholeNumber } from "../word-values";
import { lowerBound } from "./division";

/**
 * `until` false goes on while characters belong to the set, true goes on to the first one that
 * does. With "both" the range collapses at the place that is found.
 */
type Way = { moves: "both" | "start" | "end"; until: boolean };

export const characterSetMembers: Record<string, WordMember> = {
  movewhile: along({ moves: "both", until: false }),
  moveuntil: along({ moves: "both", until: true }),
  movestartwhile: along({ moves: "start", until: false }),
  movestartuntil: along({ moves: "start", until: true }),
  moveendwhile: along({ moves: "end", until: false }),
  moveenduntil: along({ moves: "end", until: true }),
};

/**
 * Stands in for a count that is left out. `scan` cuts the reach to the text's length, so the text
 * then sets the limit.
 */
const farForward = 1_073_741_823;

function along(way: Way): WordMember {
  return {
    call(run, range, args) {
      if (args.length > 2) throw new VbaError(450);
      const [setGiven, countGiven = farForward] = args;
      if (setGiven === undefined) throw new VbaError(449);
      const set = textOf(setGiven);
      const count = wholeNumber(countGiven);
      // A count of 0 answers before the set is looked at, so even a set with NUL gives 0 here.
      if (count === 0) return longNumber(0);
      if (set.includes("\0"))
        throw vbaFailure(
          "Word character-set movement with a NUL character set is not implemented yet. No changes were applied.",
        );
      return longNumber(move(run, range, way, set, count));
    },
    takes: ["cset", "count"],
  };
}

function move(run: DocumentRun, range: TextRange, way: Way, set: string, count: number): number {
  const { start, end } = boundsOf(run, range);
  const { length } = run.story.text;
  const forward = count > 0;
  // "both" sets out from the side that faces the move: the end when going forward, the start when
  // going backward.
  const startMoves = way.moves === "start" || (way.moves === "both" && !forward);
  const origin = startMoves ? start : end;
  // A range that already ends behind the last paragraph mark has nothing to go over. It collapses
  // in front of that mark and gives -1, whatever the set: "aaab" from 0 to 5 becomes 4-4.
  if (way.moves === "both" && !way.until && forward && origin === length) {
    place(run, range, length - 1, length - 1);
    return -1;
  }
  const { point, moved } = scan(run, way, { origin, count, set });
  if (moved === 0) return 0;
  // A single moved side pushes the other along when it passes it, so the start never comes behind
  // the end.
  if (way.moves === "both") place(run, range, point, point);
  else if (way.moves === "start") place(run, range, point, Math.max(point, end));
  else place(run, range, Math.min(start, point), point);
  return moved;
}

type Search = { origin: number; count: number; set: string };

function scan(run: DocumentRun, way: Way, { origin, count, set }: Search) {
  const { text } = run.story;
  const forward = count > 0;
  const members = new Set(set.split(""));
  const next = stepper(run, forward);
  const reach = Math.min(Math.max(origin + count, 0), text.length);
  // A range can't begin behind the last paragraph.
  const maximum = way.until || way.moves === "end" ? text.length : text.length - 1;
  // From inside a character the search begins at its nearest edge in the direction of the move.
  // `reached` stays at the origin, so nothing counts as moved until a member is passed.
  let point = next.edge(origin);
  let reached = origin;
  for (let steps = 0; ; steps++) {
    if (steps % 256 === 0) run.tick();
    const end = next.step(point);
    const isBeyond = forward ? end > reach || point >= maximum : end < reach || point === 0;
    // Until without a member gives 0, and `move` then leaves the range alone. While keeps what it
    // has passed.
    if (isBeyond) return { point: reached, moved: way.until ? 0 : reached - origin };
    const isMember = members.has(text[forward ? point : end]!);
    // The member found counts too, though the range stops before it: in "aaab" from 0, "b" is
    // found at 3 and the result is 4.
    if (way.until && isMember) return { point, moved: point - origin + (forward ? 1 : -1) };
    if (!way.until && !isMember) return { point: reached, moved: reached - origin };
    point = end;
    if (!way.until) reached = end;
  }
}

/** Steps go by UTF-16 units, or by whole characters where some of them have several. */
function stepper(run: DocumentRun, forward: boolean) {
  const direction = forward ? 1 : -1;
  if (!run.units.hasLongCharacters)
    return { edge: (point: number) => point, step: (point: number) => point + direction };
  const ends = run.units.endsOf("characters");
  // Without a later end this gives a place behind the text, and `before` gives -1 at 0, so that
  // `scan` sees that it has to stop.
  const after = (point: number) => ends[lowerBound(ends, point, false)] ?? point + 1;
  const before = (point: number) => ends[lowerBound(ends, point, true) - 1] ?? (point > 0 ? 0 : -1);
  const isEdge = (point: number) => point === 0 || ends[lowerBound(ends, point, true)] === point;
  const step = forward ? after : before;
  return { edge: (point: number) => (isEdge(point) ? point : step(point)), step };
}
