// Tells what is different in a model, so that a typed letter or a cell travels alone.
// Records that both models share are known by their identity and never looked into. The
// rebuilt model is what the whole one would have been after its journey as JSON, with all
// keys in their order, and it shares with the old model whatever did not change.

/** A record or list is changed step by step, a long text in one stretch. All else is replaced. */
export type Change = { is: unknown } | { steps: Step[] } | TextChange;

/** Another text stands between two places. */
type TextChange = { text: string; start: number; end: number };

const longText = 256; // characters; shorter ones travel whole

/**
 * A walk along the old entries. A positive number keeps as many, a negative one drops them.
 * A pair puts an entry here: a new one, or an old one that is itself changed. In a list,
 * whose entries have no names, that is always the next one, and the walk goes past it. In a
 * record, a number stands for the value of the old entry at that place.
 */
type Step = number | [name: string | null, change: Change | number];

type Container = Record<string, unknown> | unknown[];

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

/** Builds the new model around the old one. Throws for a change that doesn't fit it. */
export function withChange(before: unknown, change: Change): unknown {
  if ("is" in change) return change.is;
  if ("text" in change) return changedText(before, change);
  const { steps } = change;
  if (!isContainer(before) || !Array.isArray(steps)) throw new Error("Unsuitable change.");
  return Array.isArray(before) ? changedList(before, steps) : changedRecord(before, steps);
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

function changedText(before: unknown, { text, start, end }: TextChange): string {
  const fits = typeof before === "string" && start >= 0 && start <= end && end <= before.length;
  if (!fits || typeof text !== "string") throw new Error("Unsuitable change.");
  return before.slice(0, start) + text + before.slice(end);
}

class Walk {
  readonly steps: Step[] = [];
  keepsAll = true;
  keepsNothing = true;

  keep() {
    this.keepsNothing = false;
    this.#move(1);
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

  #move(by: 1 | -1) {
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
  const old = namesOf(before);
  const values = new OldValues(before, after, old);
  const placed = new Set<string>(); // before their turn
  let next = 0;
  const dropMissing = () => {
    for (; next < old.length; next++) {
      const name = old[next]!;
      if (has(after, name) && !placed.has(name)) return;
      walk.drop();
    }
  };
  for (const name of namesOf(after)) {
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
}

const fewChanges = 16; // searching all old values costs more than sending these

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
    private readonly names: string[],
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

function changedRecord(before: Record<string, unknown>, steps: Step[]): Record<string, unknown> {
  const names = namesOf(before);
  const after: Record<string, unknown> = {};
  const used = new Set<string>(); // not under their own name, or changed

  /** Each value once, or small changes could make a model grow without end. */
  function use(name: string | undefined): unknown {
    if (name === undefined || !has(before, name)) return undefined;
    const isKept = Object.hasOwn(after, name) && after[name] === before[name];
    if (isKept || used.has(name)) throw new Error("Unsuitable change.");
    used.add(name);
    return before[name];
  }

  let next = 0;
  for (const step of steps)
    if (typeof step === "number") {
      const end = endOfStep(next, step, names.length);
      if (step > 0)
        for (const name of names.slice(next, end)) {
          if (used.has(name)) throw new Error("Unsuitable change.");
          put(after, name, before[name]);
        }
      next = end;
    } else {
      const [name, change] = step;
      if (typeof name !== "string") throw new Error("Unsuitable change.");
      if (typeof change === "number") put(after, name, use(names[change]));
      else put(after, name, withChange("is" in change ? undefined : use(name), change));
    }
  return after;
}

function changedList(before: unknown[], steps: Step[]): unknown[] {
  const after: unknown[] = [];
  let next = 0;
  for (const step of steps)
    if (typeof step === "number") {
      const end = endOfStep(next, step, before.length);
      if (step > 0) for (const entry of before.slice(next, end)) after.push(entry);
      next = end;
    } else {
      const change = step[1] as Change;
      after.push(withChange(before[next], change));
      if (!("is" in change)) next++;
    }
  return after;
}

function endOfStep(next: number, step: number, length: number): number {
  const end = next + Math.abs(step);
  if (!Number.isSafeInteger(step) || end > length) throw new Error("Unsuitable change.");
  return end;
}

/** Each name once: a change can't make its reader work more than its own length asks for. */
function put(record: Record<string, unknown>, name: string, value: unknown): void {
  if (Object.hasOwn(record, name)) throw new Error("Unsuitable change.");
  // Assigned, this one name would replace the record's prototype.
  if (name === "__proto__")
    Object.defineProperty(record, name, {
      value,
      enumerable: true,
      configurable: true,
      writable: true,
    });
  else record[name] = value;
}

function isContainer(value: unknown): value is Container {
  return typeof value === "object" && value !== null;
}

/** As JSON sees it: an undefined field is none. */
function namesOf(record: Record<string, unknown>): string[] {
  const names = Object.keys(record);
  return names.some((name) => record[name] === undefined)
    ? names.filter((name) => record[name] !== undefined)
    : names;
}

function has(record: Record<string, unknown>, name: string): boolean {
  return Object.hasOwn(record, name) && record[name] !== undefined;
}
