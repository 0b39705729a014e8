// Places in the story: what ranges cover, how macros move them, and how they follow edits.

import { VbaError } from "../../../runtime/values/failures";
import type { VbaValue } from "../../../runtime/values/vba-value";
import type { DocumentRun } from "../document-run";
import {
  isPlaced,
  type PlacedRange,
  type Span,
  type TextRange,
  type WordObject,
  wordObject,
} from "../word-object";
import { wholeNumber } from "../word-values";
import { paragraphAt } from "./story";

export function boundsOf(run: DocumentRun, range: TextRange): Span {
  if (!isPlaced(range)) return { start: 0, end: run.story.text.length };
  return { start: range.start, end: range.end };
}

export function assertPositions(run: DocumentRun, start: VbaValue, end: VbaValue): Span {
  const span = { start: wholeNumber(start), end: wholeNumber(end) };
  if (span.start < 0 || span.end < span.start || span.end > run.story.text.length)
    throw new VbaError(4608, "Word range position is outside this document.");
  return span;
}

/** A new range. As long as the run lasts, it follows the text. */
export function makeRange(
  run: DocumentRun,
  { start, end }: Span,
  fields: { paragraphAnchor?: true } = {},
): WordObject<"wordRange"> {
  const range = wordObject("wordRange", { start, end, ...fields });
  run.ranges.add(range);
  return range;
}

/** Moves the range between two positions. What was chosen for typing there is forgotten. */
export function place(run: DocumentRun, range: TextRange, one: VbaValue, other: VbaValue): void {
  const [from, to] = [wholeNumber(one), wholeNumber(other)];
  const { start, end } = assertPositions(run, Math.min(from, to), Math.max(from, to));
  // No range begins behind the last paragraph.
  const last = run.story.text.length - 1;
  placeFreely(run, range, start > last ? { start: last, end: last } : { start, end });
}

/** Positions that are known to be good. The whole story becomes a range like any other. */
function placeFreely(run: DocumentRun, range: TextRange, span: Span): void {
  const placed = Object.assign(range as WordObject<"wordRange">, span);
  if (!isPlaced(range)) Object.assign(range, { kind: "wordRange" });
  delete placed.typingMarks;
  run.ranges.add(placed);
}

/** For what moves the range later, as a search does. */
export function placedRange(run: DocumentRun, range: TextRange): PlacedRange {
  if (!isPlaced(range)) placeFreely(run, range, boundsOf(run, range));
  return range as PlacedRange;
}

/** Moves all ranges as the text of the span becomes another one. */
export function followEdit(
  run: DocumentRun,
  { start, end }: Span,
  inserted: number,
  growth: number,
): void {
  for (const range of run.ranges) {
    const { start: from, end: to } = range;
    const isAnchored = range.kind === "wordRange" && range.paragraphAnchor === true;
    range.start = from <= start ? from : from >= end ? from + growth : start;
    if (!(isAnchored && start === end && to === start))
      range.end = to < start ? to : to >= end ? to + growth : start + inserted;
    // Selected, new text would be lost when the user types on after the macro.
    const isCursor = range.kind === "wordSelection" && from === to;
    range.end = isCursor ? range.start : Math.max(range.start, range.end);
  }
}

// --- Paragraphs -------------------------------------------------------------------

/** The first and the last paragraph that the range touches. */
export function touchedParagraphs(run: DocumentRun, range: TextRange): Span {
  const { start, end } = boundsOf(run, range);
  const first = paragraphAt(run.story, start);
  return { start: first, end: Math.max(first, paragraphAt(run.story, end - 1)) };
}

export function paragraphRange(run: DocumentRun, paragraph: number): WordObject<"wordRange"> {
  const { starts } = run.story;
  const span = { start: starts[paragraph]!, end: starts[paragraph + 1]! };
  return makeRange(run, span, { paragraphAnchor: true });
}
