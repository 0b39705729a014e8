// What is different in a model, so that a typed letter or a cell travels alone. Its
// sender and its receiver see a model as JSON does.

/** A record or list is changed step by step, a long text in one stretch. All else is replaced. */
export type Change = { is: unknown } | { steps: Step[] } | TextChange;

/** Another text stands between two places. */
export type TextChange = { text: string; start: number; end: number };

/**
 * A walk along the old entries. A positive number keeps as many, a negative one drops them.
 * A pair puts an entry here: a new one, or an old one that is itself changed. In a list,
 * whose entries have no names, that is always the next one, and the walk goes past it. In a
 * record, a number stands for the value of the old entry at that place.
 */
export type Step = number | [name: string | null, change: Change | number];

type Container = Record<string, unknown> | unknown[];

export function isContainer(value: unknown): value is Container {
  return typeof value === "object" && value !== null;
}

/** As JSON sees it: an undefined field is none. */
export function namesOf(record: Record<string, unknown>): string[] {
  const names = Object.keys(record);
  return names.some((name) => record[name] === undefined)
    ? names.filter((name) => record[name] !== undefined)
    : names;
}

export function has(record: Record<string, unknown>, name: string): boolean {
  return Object.hasOwn(record, name) && record[name] !== undefined;
}
