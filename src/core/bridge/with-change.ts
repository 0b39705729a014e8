// Rebuilds a model from the one before it. It is what the whole one would have been after
// its journey as JSON, with all keys in their order, and it shares with the old model
// whatever did not change.

import { has, isContainer, namesOf, type Change, type Step, type TextChange } from "./model-change";

/** Builds the new model around the old one. Throws for a change that doesn't fit it. */
export function withChange(before: unknown, change: Change): unknown {
  if ("is" in change) return change.is;
  if ("text" in change) return changedText(before, change);
  const { steps } = change;
  if (!isContainer(before) || !Array.isArray(steps)) throw new Error("Unsuitable change.");
  return Array.isArray(before) ? changedList(before, steps) : changedRecord(before, steps);
}

function changedText(before: unknown, { text, start, end }: TextChange): string {
  const fits = typeof before === "string" && start >= 0 && start <= end && end <= before.length;
  if (!fits || typeof text !== "string") throw new Error("Unsuitable change.");
  return before.slice(0, start) + text + before.slice(end);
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
