// Keeps a text divided into units while a macro edits it: after an edit, only what lies
// between the nearest safe places around it is divided again.

/** Where each unit ends. The next one starts there, so all text belongs to one. */
export type UnitEnds = Uint32Array;

type Rules = {
  divide(text: string, tick: () => void): number[];
  /** Whether a unit ends at the place whatever else the text holds, as the two characters around it show. */
  isSafe(before: string, after: string): boolean;
};

export class Division {
  #text = "";
  #ends: UnitEnds = new Uint32Array();

  constructor(readonly rules: Rules) {}

  endsOf(text: string, tick: () => void): UnitEnds {
    const old = this.#text;
    if (text === old) return this.#ends;
    const growth = text.length - old.length;
    const from = this.#safePlace(text, commonStart(text, old) - 1, -1, 0);
    // The same characters may not count for both sides.
    const least = from + Math.max(0, growth);
    const end = Math.max(least, text.length - commonEnd(text, old));
    const to = this.#safePlace(text, end + 1, 1, text.length);

    const before = this.#ends.subarray(0, lowerBound(this.#ends, from, false));
    const changed = this.rules.divide(text.slice(from, to), tick);
    const behind = this.#ends.subarray(lowerBound(this.#ends, to - growth, false));
    const ends = new Uint32Array(before.length + changed.length + behind.length);
    ends.set(before);
    for (const [at, place] of changed.entries()) ends[before.length + at] = from + place;
    const moved = before.length + changed.length;
    for (let at = 0; at < behind.length; at++) ends[moved + at] = behind[at]! + growth;
    this.#text = text;
    this.#ends = ends;
    return ends;
  }

  #safePlace(text: string, start: number, step: 1 | -1, limit: number): number {
    let place = start;
    while ((limit - place) * step > 0 && !this.rules.isSafe(text[place - 1]!, text[place]!))
      place += step;
    return (limit - place) * step > 0 ? place : limit;
  }
}

const block = 256; // characters that are compared at once

/** How many characters the texts begin with alike. */
function commonStart(one: string, other: string): number {
  const most = Math.min(one.length, other.length);
  let at = 0;
  while (at + block <= most && one.slice(at, at + block) === other.slice(at, at + block))
    at += block;
  while (at < most && one.charCodeAt(at) === other.charCodeAt(at)) at++;
  return at;
}

function commonEnd(one: string, other: string): number {
  const most = Math.min(one.length, other.length);
  const isSame = (count: number, from: number) =>
    one.slice(one.length - count, one.length - from) ===
    other.slice(other.length - count, other.length - from);
  let count = 0;
  while (count + block <= most && isSame(count + block, count)) count += block;
  while (count < most && isSame(count + 1, count)) count++;
  return count;
}

/** The first unit that ends behind the value; with `equal`, also one that ends there. */
export function lowerBound(
  ends: UnitEnds,
  value: number,
  equal: boolean,
  tick: () => void = () => {},
): number {
  let first = 0;
  let last = ends.length;
  while (first < last) {
    tick();
    const middle = (first + last) >> 1;
    if (ends[middle]! > value || (equal && ends[middle] === value)) last = middle;
    else first = middle + 1;
  }
  return first;
}
