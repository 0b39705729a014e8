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

  /** In the main process: the answer without the items that the page knows. */
  shortened(
    answer: ListAnswer,
    name: string,
    known: number | undefined,
  ): { value: ListAnswer; list: ListChange } {
    const { items } = answer;
    const last = this.#last.get(name);
    const isSame =
      last?.items.length === items.length && items.every((item, at) => item === last.items[at]);
    const number = isSame ? last.number : (this.#count += 1);
    this.#keep(name, { number, items });
    if (!last || known !== last.number) return { value: answer, list: { number } };
    if (isSame) return { value: { ...answer, items: [] }, list: { number } };
    const { runs, news } = runsFrom(last.items, items);
    return { value: { ...answer, items: news }, list: { number, runs } };
  }

  /** In the page: the whole answer again. `known` is the list that the request named. */
  completed(
    answer: ListAnswer,
    name: string,
    { number, runs }: ListChange,
    known: TravelledList | undefined,
  ): ListAnswer {
    const isSame = known?.number === number;
    const items = isSame ? known.items : joined(runs, known?.items ?? [], answer.items);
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

type Runs = NonNullable<ListChange["runs"]>;

function runsFrom(
  before: readonly unknown[],
  items: readonly unknown[],
): { runs: Runs; news: unknown[] } {
  const places = new Map(before.map((item, place) => [item, place]));
  const runs: Runs = [];
  const news: unknown[] = [];
  let next: number | undefined; // the place that would continue the run
  for (const item of items) {
    const place = places.get(item) ?? -1;
    if (place === -1) news.push(item);
    if (place === next) runs.at(-1)![1] += 1;
    else runs.push([place, 1]);
    next = place === -1 ? -1 : place + 1;
  }
  return { runs, news };
}

function joined(
  runs: Runs | undefined,
  before: readonly unknown[],
  news: readonly unknown[],
): readonly unknown[] {
  if (!runs) return news;
  let taken = 0;
  return runs.flatMap(([place, count]) => {
    if (place >= 0) return before.slice(place, place + count);
    taken += count;
    return news.slice(taken - count, taken);
  });
}
