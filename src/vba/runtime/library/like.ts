// The Like operator. A pattern is read element by element; only the last star before a
// mismatch is tried again, so that no pattern takes long.

import { VbaError, vbaFailure } from "../values/failures";

/** `tick` is called at every step, so that the caller can bound the work. */
type LikeOptions = { compareText?: boolean; tick?: () => void };

/**
 * Both ends are inclusive character codes.
 */
type Range = readonly [first: number, last: number];

/**
 * `end` is the place in the pattern just behind the element, where the next one starts.
 */
type Element = { readonly end: number } & (
  | { readonly type: "any" | "star" | "digit" | "empty" }
  | { readonly type: "literal"; readonly code: number }
  | { readonly type: "list"; readonly negated: boolean; readonly ranges: readonly Range[] }
);

const longestText = 100_000;
const beyondAscii = /[^\0-\x7f]/;

export function vbaLike(
  source: string,
  pattern: string,
  { compareText = false, tick = () => {} }: LikeOptions = {},
): boolean {
  if (source.length > longestText || pattern.length > longestText) throw new VbaError(13);
  if (!compareText) return matches(source, new Pattern(pattern, false, tick), tick);
  if (beyondAscii.test(source) || beyondAscii.test(pattern))
    throw vbaFailure("Locale-specific non-ASCII Like comparisons are not implemented yet.");
  // Both sides are put in upper case, so the check on text ranges in `range` only has to know A-Z
  // and digits.
  return matches(source.toUpperCase(), new Pattern(pattern.toUpperCase(), true, tick), tick);
}

function matches(source: string, pattern: Pattern, tick: () => void): boolean {
  let at = 0; // in the source
  let place = 0; // in the pattern
  // The place behind the latest star, and in `retry` the source position from which the rest was
  // last tried. Undefined until a star has been read, and then a mismatch is final.
  let afterStar: number | undefined;
  let retry = 0;
  for (;;) {
    tick();
    if (place < pattern.text.length) {
      // With the source used up, only stars and empty lists may be left: "a" matches "a*[]" but
      // not "a*b".
      if (at === source.length) return pattern.canBeEmpty(place);
      const element = pattern.elementAt(place);
      if (element.type === "star") {
        pattern.readFrom(element.end);
        // The star takes nothing at first. Each later failure lets it take one more character.
        afterStar = element.end;
        retry = at;
        place = element.end;
        continue;
      }
      // An empty list `[]` moves on in the pattern without using up a character, so `at` must stay
      // where it is.
      if (element.type === "empty" || matchesOne(element, source.charCodeAt(at))) {
        place = element.end;
        if (element.type !== "empty") at++;
        continue;
      }
    } else if (at === source.length) return true;
    // Reached on a mismatch, or when the pattern has ended before the source. For "aab" Like
    // "*ab", the try from 0 matches "a" and fails on the second "a"; `retry` becomes 1, and "ab"
    // then matches up to the end. Earlier stars need no second try, because the latest star can
    // take whatever they would have taken.
    if (afterStar === undefined || retry >= source.length) return false;
    at = ++retry;
    place = afterStar;
  }
}

function matchesOne(element: Element, code: number): boolean {
  switch (element.type) {
    case "digit":
      return code >= 48 && code <= 57;
    case "literal":
      return code === element.code;
    case "list":
      // The comparison with `negated` turns the result round: a negated list matches when none of
      // its ranges holds the code.
      return (
        element.ranges.some(([first, last]) => code >= first && code <= last) !== element.negated
      );
    default:
      return true;
  }
}

const wildcards: Readonly<Record<string, "any" | "star" | "digit">> = {
  "?": "any",
  "*": "star",
  "#": "digit",
};

/** Recognises each of its elements once. */
class Pattern {
  private readonly elements = new Map<number, Element>();

  constructor(
    readonly text: string,
    private readonly compareText: boolean,
    private readonly tick: () => void,
  ) {}

  /**
   * Elements are kept by the place where they start, so going back to a star reads nothing twice,
   * and `tick` counts each reading once.
   */
  elementAt(place: number): Element {
    let element = this.elements.get(place);
    if (!element) {
      this.tick();
      element = this.read(place);
      this.elements.set(place, element);
    }
    return element;
  }

  /** So that a bad list behind a star fails, whether matching reaches it or not. */
  readFrom(start: number): void {
    for (let place = start; place < this.text.length;) place = this.elementAt(place).end;
  }

  /** Whether the rest matches no characters at all. */
  canBeEmpty(start: number): boolean {
    let place = start;
    while (place < this.text.length) {
      const length = this.text[place] === "*" ? 1 : this.text.startsWith("[]", place) ? 2 : 0;
      if (length === 0) return false;
      this.tick();
      place += length;
    }
    return true;
  }

  private read(place: number): Element {
    const character = this.text[place]!;
    const end = place + 1;
    if (character === "[") return this.readList(end);
    const type = wildcards[character];
    return type ? { type, end } : { type: "literal", code: character.charCodeAt(0), end };
  }

  private readList(start: number): Element {
    // The first closing bracket ends the list, so a list can't contain one.
    const close = this.text.indexOf("]", start);
    if (close < 0) throw invalidPattern();
    const end = close + 1;
    const inside = this.text.slice(start, close);
    if (inside === "") return { type: "empty", end };
    // `[!]` has nothing to negate and stands for the exclamation mark itself.
    if (inside === "!") return { type: "literal", code: 33, end };
    const negated = inside.startsWith("!");
    return { type: "list", negated, ranges: this.ranges(negated ? inside.slice(1) : inside), end };
  }

  private ranges(characters: string): Range[] {
    const ranges: Range[] = [];
    for (let at = 0; at < characters.length;) {
      // A hyphen makes a range only with a character on both sides. "a-z" is one range, while "-a"
      // and "a-" are two single characters each.
      const isRange = characters[at + 1] === "-" && at + 2 < characters.length;
      const length = isRange ? 3 : 1;
      for (let read = 0; read < length; read++) this.tick();
      // For a single character, `length` is 1, so the range begins and ends with it.
      ranges.push(this.range(characters[at]!, characters[at + length - 1]!, isRange));
      at += length;
    }
    return ranges;
  }

  private range(first: string, last: string, isRange: boolean): Range {
    // Error 93 is an invalid pattern string. A range may not run downwards, as in `[z-a]`, nor end
    // in a hyphen.
    if (isRange && (last === "-" || last < first)) throw invalidPattern();
    // When case is ignored, both ends must be letters or both digits: "A-Z" and "0-9" pass, "0-Z"
    // doesn't.
    if (isRange && this.compareText && !/^(?:[A-Z]{2}|\d{2})$/.test(first + last))
      throw vbaFailure("Locale-specific punctuation ranges in Like are not implemented yet.");
    return [first.charCodeAt(0), last.charCodeAt(0)];
  }
}

/** To be thrown. */
function invalidPattern(): VbaError {
  return new VbaError(93);
}
