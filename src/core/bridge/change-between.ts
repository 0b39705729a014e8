// Tells what is different in a model. Records that both models share are known by their
// identity and never looked into.

import { changedNames, entryNames } from "../model/entry-names";
import { has, isContainer, namesOf, type Change, type Step } from "./model-change";

const longText = 256; // characters; shorter ones travel whole

/** Gives nothing when both are the same in JSON. */
export function changeBetween(before: unknown, after: unknown): Change | undefined {
  if (before === after) return undefined;
  if (typeof before === "string" && typeof after === "string") return textChange(before, after);
  if (!isContainer(before) || !isContainer(after)) return { is: after ?? null };
  const walk = new Walk();
  if (Array.isArray(before) && Array.isArray(after)) walkList(before, after, walk);
  else if (!Array.isArray(before) && !Array.isArray(after)) walkRecord(before, after, walk);
  else return { is: after };
  if (walk.keepsAll) return undefined;
  return walk.keepsNothing ? { is: after } : { steps: walk.steps };
}

function textChange(before: string, after: string): Change {
  const shorter = Math.min(before.length, after.length);
  if (shorter < longText) return { is: after };
  const start = sharedLength(
    shorter,
    (from, to) => before.slice(from, to) === after.slice(from, to),
  );
  const fromEnd = sharedLength(
    shorter - start,
    (from, to) =>
      before.slice(before.length - to, before.length - from) ===
      after.slice(after.length - to, after.length - from),
  );
  const text = after.slice(start, after.length - fromEnd);
  return { text, start, end: before.length - fromEnd };
}

/** How far two texts go together. Comparing long pieces costs less than single letters. */
function sharedLength(most: number, isShared: (from: number, to: number) => boolean): number {
  let length = 0;
  for (let piece = 2 ** 16; piece >= 1; piece /= 16)
    while (length + piece <= most && isShared(length, length + piece)) length += piece;
  return length;
}

class Walk {
  readonly steps: Step[] = [];
  keepsAll = true;
  keepsNothing = true;

  keep(count = 1) {
    if (count === 0) return;
    this.keepsNothing = false;
    this.#move(count);
  }

  drop() {
    this.keepsAll = false;
    this.#move(-1);
  }

  put(name: string | null, change: Change | number) {
    this.keepsAll = false;
    if (typeof change === "number" || !("is" in change)) this.keepsNothing = false;
    this.steps.push([name, change]);
  }

  #move(by: number) {
    const last = this.steps.at(-1);
    if (typeof last === "number" && last * by > 0) this.steps[this.steps.length - 1] = last + by;
    else this.steps.push(by);
  }
}

function walkRecord(
  before: Record<string, unknown>,
  after: Record<string, unknown>,
  walk: Walk,
): void {
  const { start, end, old, names } = differentNames(before, after);
  const values = new OldValues(before, after, old);
  const placed = new Set<string>(); // before their turn
  let next = start;
  const dropMissing = () => {
    for (; next < old.length - end; next++) {
      const name = old[next]!;
      if (has(after, name) && !placed.has(name)) return;
      walk.drop();
    }
  };
  walk.keep(start);
  for (const name of names) {
    if (old[next] !== name) dropMissing();
    const inOrder = old[next] === name;
    const change = values.changeTo(name);
    if (inOrder && change === undefined) walk.keep();
    else {
      walk.put(name, change ?? { is: after[name] });
      if (inOrder) walk.drop();
      else placed.add(name);
    }
    if (inOrder) next++;
  }
  dropMissing();
  walk.keep(end);
}

const fewChanges = 16; // searching all old values costs more than sending these

type Differences = {
  start: number; // how many entries are kept before the first different one
  end: number; // and behind the last
  old: readonly string[]; // all names before
  names: string[]; // the different ones now
};

/** Of thousands of entries usually one is different, and looking one up takes longest. */
function differentNames(
  before: Record<string, unknown>,
  after: Record<string, unknown>,
): Differences {
  const [all, now] = [entryNames(before), entryNames(after)];
  const places = changedNames(before, after)?.map((name) => all.indexOf(name));
  const isKept = (name: string, other: string) =>
    name === other && before[name] !== undefined && before[name] === after[name];
  const shorter = Math.min(all.length, now.length);
  let start = places ? Math.min(...places) : 0;
  while (start < shorter && isKept(all[start]!, now[start]!)) start++;
  let end = places ? all.length - 1 - Math.max(...places) : 0;
  while (end < shorter - start && isKept(all.at(-1 - end)!, now.at(-1 - end)!)) end++;

  const isGiven = (record: Record<string, unknown>) => (name: string) => record[name] !== undefined;
  const middle = all.slice(start, all.length - end);
  const old = middle.every(isGiven(before)) ? all : all.filter(isGiven(before));
  return { start, end, old, names: now.slice(start, now.length - end).filter(isGiven(after)) };
}

/**
 * What the entries of a record can be made of. When many differ, they may only have changed
 * their names, as cells do under an inserted row. Each old value serves once.
 */
class OldValues {
  readonly #used = new Set<string>();
  #changes = 0;
  #moved: Map<unknown, number> | undefined;

  constructor(
    private readonly before: Record<string, unknown>,
    private readonly after: Record<string, unknown>,
    private readonly names: readonly string[],
  ) {}

  /** Gives nothing when the entry stays as it is. */
  changeTo(name: string): Change | number | undefined {
    const { before, after } = this;
    const value = after[name];
    if (before[name] === value) return undefined;
    const isKnown = has(before, name);
    const place = this.#placeOf(value);
    // Looking for what has changed in another value would use that up, and the next one, …
    if (place !== undefined) return this.#use(this.names[place]!) ? place : { is: value };
    const change = isKnown && this.#use(name) ? changeBetween(before[name], value) : { is: value };
    if (change) this.#changes++;
    return change;
  }

  #placeOf(value: unknown): number | undefined {
    if (this.#changes < fewChanges || !isContainer(value)) return undefined;
    return (this.#moved ??= this.#movedValues()).get(value);
  }

  #movedValues(): Map<unknown, number> {
    const places = new Map<unknown, number>();
    this.names.forEach((name, place) => {
      if (this.before[name] !== this.after[name]) places.set(this.before[name], place);
    });
    return places;
  }

  #use(name: string): boolean {
    if (this.#used.has(name)) return false;
    this.#used.add(name);
    return true;
  }
}

/** What stands before and after a stretch that has got longer or shorter is kept. */
function walkList(before: unknown[], after: unknown[], walk: Walk): void {
  const isResized = before.length !== after.length;
  const shorter = isResized ? Math.min(before.length, after.length) : 0;
  let start = 0;
  while (start < shorter && isSame(before[start], after[start])) start++;
  let end = 0;
  while (end < shorter - start && isSame(before.at(-1 - end), after.at(-1 - end))) end++;

  for (let index = 0; index < start; index++) walk.keep();
  const oldEnd = before.length - end;
  const newEnd = after.length - end;
  for (let index = start; index < newEnd; index++) {
    const isNew = index >= oldEnd;
    const change = isNew
      ? { is: after[index] ?? null }
      : changeBetween(before[index], after[index]);
    if (!change) walk.keep();
    else {
      walk.put(null, change);
      if (!isNew && "is" in change) walk.drop();
    }
  }
  for (let index = newEnd; index < oldEnd; index++) walk.drop();
  for (let index = 0; index < end; index++) walk.keep();
}

/** Editors of documents give new records for what they did not change. */
function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (!isContainer(one) || !isContainer(other)) return false;
  if (Array.isArray(one) || Array.isArray(other))
    return (
      Array.isArray(one) &&
      Array.isArray(other) &&
      one.length === other.length &&
      one.every((entry, index) => isSame(entry, other[index]))
    );
  const names = namesOf(one);
  const others = namesOf(other);
  return (
    names.length === others.length &&
    names.every((name, index) => name === others[index] && isSame(one[name], other[name]))
  );
}
