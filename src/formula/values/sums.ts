// Adds numbers so that amounts of money cancel out. Most decimals have no exact binary form:
// added one by one, 0.1+0.2-0.3 leaves 0.00000000000000006, and no ledger is ever balanced.

import { isSameNumber } from "./same-number";

/** The sum of two numbers, or 0 where only their last digits keep them from cancelling out. */
export function added(one: number, other: number): number {
  return cancelOut(one, other) ? 0 : one + other;
}

function cancelOut(one: number, other: number): boolean {
  return Number.isFinite(one) && isSameNumber(one, -other);
}

/** A sum of many numbers, which keeps what each addition rounds away. */
export class Sum {
  #before = 0; // of all but the last number
  #roundedAway = 0;
  #last = 0;

  add(number: number): void {
    if (number === 0) return;
    this.#keep(this.#last);
    this.#last = number;
  }

  /** Goes on with the numbers of another sum. */
  include(other: Sum): void {
    if (other.#last === 0) return;
    this.#keep(this.#last);
    this.#keep(other.#before);
    this.#roundedAway += other.#roundedAway;
    this.#last = other.#last;
  }

  #keep(number: number): void {
    this.#roundedAway += roundedAway(this.#before, number);
    this.#before += number;
  }

  /** The same sum, to go on with apart. */
  copy(): Sum {
    const copy = new Sum();
    copy.#before = this.#before;
    copy.#roundedAway = this.#roundedAway;
    copy.#last = this.#last;
    return copy;
  }

  get total(): number {
    if (cancelOut(this.#before + this.#roundedAway, this.#last)) return 0;
    const rest = this.#roundedAway + roundedAway(this.#before, this.#last);
    return this.#before + this.#last + rest;
  }
}

/** What is missing in the sum of two numbers, because it has no room for more digits. */
function roundedAway(one: number, other: number): number {
  const sum = one + other;
  return Math.abs(one) >= Math.abs(other) ? one - sum + other : other - sum + one;
}

export function sumOf(numbers: Iterable<number>): number {
  const sum = new Sum();
  for (const number of numbers) sum.add(number);
  return sum.total;
}
