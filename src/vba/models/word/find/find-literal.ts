// Finds a text in the story, character by character as it stands.

import type { Span } from "../word-object";
import type { FindOptions } from "./find-options";

type Query = Pick<FindOptions, "text" | "matchcase" | "matchwholeword">;

/** The hits that lie wholly inside the span, from left to right. `tick` charges for each. */
export function* literalMatches(
  story: string,
  { text, matchcase, matchwholeword }: Query,
  { start, end }: Span,
  tick: () => void,
): Generator<Span> {
  const literal = text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");
  const pattern = new RegExp(literal, matchcase ? "gu" : "giu");
  pattern.lastIndex = start;
  for (let match = pattern.exec(story); match; match = pattern.exec(story)) {
    tick();
    const hit = { start: match.index, end: match.index + match[0].length };
    if (hit.end > end) return;
    // Half a surrogate pair at the start makes the search begin before it.
    if (hit.start >= start && (!matchwholeword || isWholeWord(story, hit))) yield hit;
  }
}

function isWholeWord(story: string, { start, end }: Span): boolean {
  return !/[\p{L}\p{N}_]/u.test(`${story[start - 1] ?? ""} ${story[end] ?? ""}`);
}

type Search = Query & Pick<FindOptions, "forward" | "wrap">;

type Found = { hit: Span | undefined; selectionWrapped: boolean };

/**
 * Finds the next hit from the range. The Selection goes round the story once, until wrapping
 * is chosen again; any other range does so each time.
 */
export function findWordLiteral(
  story: string,
  range: Span,
  search: Search,
  { isSelection, selectionWrapped }: { isSelection: boolean; selectionWrapped: boolean },
  tick: () => void,
): Found {
  const { forward, wrap } = search;
  const segments = segmentsFrom(range, story.length, forward, () => {
    const [first] = literalMatches(story, search, range, tick);
    return first?.start === range.start && first.end === range.end;
  });
  for (const [at, segment] of segments.entries()) {
    const isRound = at === segments.length - 1;
    if ((wrap === 0 && at > 0) || (isRound && isSelection && selectionWrapped)) break;
    if (segment.start === segment.end) continue;
    tick();
    if (isRound) selectionWrapped = true;
    const hits = literalMatches(story, search, segment, tick);
    const hit = forward ? hits.next().value : [...hits].at(-1);
    if (hit) return { hit, selectionWrapped };
  }
  return { hit: undefined, selectionWrapped };
}

/** In the order in which they are searched. The last one goes round the story. */
function segmentsFrom(
  { start, end }: Span,
  length: number,
  forward: boolean,
  isHit: () => boolean,
): Span[] {
  const before = { start: 0, end: start };
  const behind = { start: end, end: length };
  if (start !== end && !isHit()) {
    const inside = { start, end };
    return forward ? [inside, behind, before] : [inside, before, behind];
  }
  return forward ? [behind, { start: 0, end }] : [before, { start, end: length }];
}
