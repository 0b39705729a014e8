// Delete takes characters away as the Delete and Backspace keys do: with the space that a
// removed word would leave behind, and never the end of the last paragraph.

import { vbaFailure } from "../../../runtime/values/failures";
import { longNumber } from "../../../runtime/values/numbers";
import { replaceSpan } from "../text/edit-text";
import { boundsOf, place } from "../text/places";
import { isPlaced, type Span, type WordMember } from "../word-object";
import { wholeNumber } from "../word-values";
import { lowerBound } from "./division";
import { moveWordCharacters, type Steps } from "./movement";

export const deleteMember: WordMember = {
  call(run, range, [unit = 1, countGiven = 1]) {
    if (unit !== 1)
      throw vbaFailure("Word Delete units other than wdCharacter are not implemented yet.");
    const count = wholeNumber(countGiven);
    const { text } = run.story;
    const bounds = boundsOf(run, range);
    const isCovering = bounds.end > bounds.start;
    // There is nothing in front of the story that Backspace could reach.
    if (isCovering && count < 0 && bounds.start === 0) return longNumber(0);
    // The last place lies before the final paragraph mark, so moving forward cannot take that mark
    // in.
    const steps = { ends: run.units.endsOf("characters"), last: text.length - 1, tick: run.tick };
    const { start, end, result } = isCovering
      ? selected(text, steps, bounds, count)
      : besideCursor(steps, bounds.start, count);
    // Nothing to remove still collapses the range, and the text stays untouched.
    if (start === end) place(run, range, start, start);
    else {
      replaceSpan(run, { start, end }, "");
      if (isPlaced(range)) Object.assign(range, { start, end: start });
      else place(run, range, start, start);
    }
    return longNumber(result);
  },
  takes: ["unit", "count"],
};

type Deletion = Span & { result: number };

/**
 * The span between the cursor and where `count` characters lead. In "a b" from 3, a count of -2
 * leads to 1, so 1 to 3 goes and the result is -2.
 */
function besideCursor(steps: Steps, position: number, count: number): Deletion {
  const { ends, last } = steps;
  if (count === 0) return { start: position, end: position, result: 0 };
  const isEdge = position === 0 || ends[lowerBound(ends, position, true)] === position;
  // A cursor inside a character counts from that character's end. Going backward therefore removes
  // the whole character, not just the half in front of the cursor.
  const from = isEdge ? position : ends[lowerBound(ends, position, false)]!;
  const { position: to, moved } = moveWordCharacters(steps, position, count);
  if (count < 0) return { start: to, end: from, result: moved };
  // Inside a character, the first one counted is the rest of it.
  const isStuck = moved > 0 && to <= from && from < last;
  // With ends at 2 and 3, a cursor at 1 and a count of 1, both `from` and `to` are 2. One more
  // step makes the end 3, so that a character is removed at all.
  return {
    start: from,
    end: isStuck ? moveWordCharacters(steps, from, 1).position : Math.max(from, to),
    result: moved,
  };
}

/**
 * The selection itself is the first unit of the count, and only the rest reaches further: 3
 * removes it and two more characters. A count of 0 works like 1, hence the result 1.
 */
function selected(text: string, steps: Steps, bounds: Span, count: number): Deletion {
  const end = Math.min(bounds.end, steps.last);
  // A selection of nothing but the final paragraph mark is empty once it is cut, and removes
  // nothing.
  if (end <= bounds.start) return { start: bounds.start, end: bounds.start, result: 0 };
  const span = smartSelection(text, { start: bounds.start, end });
  const further = Math.max(0, Math.abs(count) - 1);
  if (count < 0) {
    const { position, moved } = moveWordCharacters(steps, span.start, -further);
    return { start: position, end: span.end, result: moved - 1 };
  }
  const { position, moved } = moveWordCharacters(steps, span.end, further);
  return { start: span.start, end: position, result: moved + 1 };
}

/** Whole words take a space with them, as long as one is left between their neighbours. */
function smartSelection(text: string, { start, end }: Span): Span {
  const span = text.slice(start, end);
  // Two UTF-16 units are read on each side so that a letter made of a surrogate pair is
  // recognised. A selection that touches another letter or digit is part of a word and stays as it
  // is.
  const isWhole =
    /^[\p{L}\p{M}\p{N}]/u.test(span) &&
    /[\p{L}\p{M}\p{N}]$/u.test(span) &&
    !/[\p{L}\p{M}\p{N}]$/u.test(text.slice(Math.max(0, start - 2), start)) &&
    !/^[\p{L}\p{M}\p{N}]/u.test(text.slice(end, end + 2));
  if (!isWhole) return { start, end };
  // In "one two three", 4 to 7 becomes 4 to 8 and "one three" is left. A space before another
  // space or a paragraph mark stays, since `\S` matches neither.
  if (/^ \S/.test(text.slice(end, end + 2))) return { start, end: end + 1 };
  const isBeforeMark = /[.,!?;:]/.test(text[end] ?? "");
  // Before a mark the space in front goes instead: in "so it is!", 6 to 8 becomes 5 to 8.
  if (isBeforeMark && text[start - 1] === " " && text[start - 2] !== " ")
    return { start: start - 1, end };
  return { start, end };
}
