// Keeps a text divided into units while a macro edits it: after an edit, only what lies
// between the nearest safe places around it is divided again.

/** Where each unit ends. The next one starts there, so all text belongs to one. */
export type UnitEnds = readonly number[];

type Rules = {
  divide(text: string, tick: () => void): number[];
  /** Whether a unit ends at the place whatever else the text holds, as the two characters around it show. */
  isSafe(before: string, after: string): boolean;
};

export class Division {
  #text = "";
  #ends: UnitEnds = [];

  constructor(readonly rules: Rules) {}

  endsOf(text: string, tick: () => void): UnitEnds {
    const old = this.#text;
    if (text === old) return this.#ends;
    const limit = Math.min(old.length, text.length);
    let from = 0;
    while (from < limit && text[from] === old[from]) from++;
    from = this.#safePlace(text, from - 1, -1, 0);
    const growth = text.length - old.length;
    let to = text.length;
    const least = from + Math.max(0, growth);
    while (to > least && text[to - 1] === old[to - 1 - growth]) to--;
    to = this.#safePlace(text, to + 1, 1, text.length);

    const changed = this.rules.divide(text.slice(from, to), tick);
    const ends = this.#ends.slice(0, lowerBound(this.#ends, from, false));
    for (const end of changed) ends.push(from + end);
    for (let at = lowerBound(this.#ends, to - growth, false); at < this.#ends.length; at++)
      ends.push(this.#ends[at]! + growth);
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
