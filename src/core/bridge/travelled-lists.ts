// Long lists that the page asks for again and again: the calendar every five seconds, a mail
// folder every minute. Only what the page hasn't got travels. What stayed is the same object
// there, so it need not be drawn again.

import type { ListChange } from "./envelope";

type TravelledList = { number: number; items: readonly unknown[] };

/** An answer with a list in it. */
type ListAnswer = { items: readonly unknown[] };

const mostLists = 6;

/** Which list a command gives, whoever else gives it, too. */
export function listName(command: string, payload: object | undefined): string | undefined {
  const { kind, folder } = (payload ?? {}) as { kind?: unknown; folder?: unknown };
  if (command === "organizerView") return `organizer ${String(kind)}`;
  if (["mailView", "mailRefresh", "mailMore"].includes(command)) return `mail ${String(folder)}`;
  return undefined;
}

/** What one side remembers: the last state of each list that has travelled. */
export class TravelledLists {
  readonly #last = new Map<string, TravelledList>();
  #count = 0;

  last(name: string | undefined): TravelledList | undefined {
    return name === undefined ? undefined : this.#last.get(name);
  }

  /** In the main process: the answer without the items that the page knows, and what they are. */
  shortened(
    answer: ListAnswer,
    name: string,
    known: number | undefined,
  ): { value: ListAnswer; list: ListChange } {
    const { items } = answer;
    const last = this.#last.get(name) ?? { number: 0, items: [] };
    const isSame =
      items.length === last.items.length && sameStart(items, last.items) === items.length;
    const number = isSame && last.number > 0 ? last.number : (this.#count += 1);
    this.#keep(name, { number, items });
    if (known !== last.number) return { value: answer, list: { number, start: 0, end: 0 } };
    const start = sameStart(items, last.items);
    const end = sameEnd(items.slice(start), last.items.slice(start));
    const news = items.slice(start, items.length - end);
    return { value: { ...answer, items: news }, list: { number, start, end } };
  }

  /** In the page: the whole answer again. `before` is the list that the request named. */
  completed(
    answer: ListAnswer,
    name: string,
    { number, start, end }: ListChange,
    before: readonly unknown[] = [],
  ): ListAnswer {
    const isSame = answer.items.length === 0 && start + end === before.length && before.length > 0;
    const items = isSame
      ? before
      : [...before.slice(0, start), ...answer.items, ...before.slice(before.length - end)];
    this.#keep(name, { number, items });
    return { ...answer, items };
  }

  #keep(name: string, list: TravelledList) {
    this.#last.delete(name);
    this.#last.set(name, list);
    const [oldest] = this.#last.keys();
    if (this.#last.size > mostLists) this.#last.delete(oldest!);
  }
}

function sameStart(one: readonly unknown[], other: readonly unknown[]): number {
  const shorter = Math.min(one.length, other.length);
  let count = 0;
  while (count < shorter && one[count] === other[count]) count += 1;
  return count;
}

function sameEnd(one: readonly unknown[], other: readonly unknown[]): number {
  const shorter = Math.min(one.length, other.length);
  let count = 0;
  while (count < shorter && one.at(-1 - count) === other.at(-1 - count)) count += 1;
  return count;
}
