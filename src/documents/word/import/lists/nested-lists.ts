// Builds nested lists from items that each name their list and a level. An item goes on
// with the list that is open on its level; one of another list, or with another kind of
// mark, begins a new one at the number that the count has reached.

import type { ParagraphNumber } from "./paragraph-number";

type Item<Block> = { type: "listItem"; content: Block[] };

type OpenList<Block> = { id: string; ordered: boolean; items: Item<Block>[] };

/** Where an item belongs, and the number that the count gives it. */
type ItemPlace = ParagraphNumber & { ordered: boolean; number: number };

/** For the blocks of the text as for those of comments: both have the same lists. */
export class NestedLists<Block> {
  readonly blocks: Block[] = [];
  #open: OpenList<Block>[] = []; // by level

  /** Adds a block that ends all lists. */
  add(block: Block): void {
    this.#open = [];
    this.blocks.push(block);
  }

  /** Whether the item would be the first of its list. */
  begins({ id, level, ordered }: ItemPlace): boolean {
    const list = this.#open[level];
    return list?.id !== id || list.ordered !== ordered;
  }

  /** Whether there is an item one level up that can hold a list of this level. */
  hasRoom({ level }: ParagraphNumber): boolean {
    return level === 0 || this.#open[level - 1] !== undefined;
  }

  addItem(block: Block, place: ItemPlace): void {
    const { level } = place;
    this.#open.length = Math.min(this.#open.length, level + 1);
    if (this.begins(place)) this.#begin(place);
    this.#open[level].items.push({ type: "listItem", content: [block] });
  }

  #begin({ id, level, ordered, number }: ItemPlace): void {
    const items: Item<Block>[] = [];
    const list = ordered
      ? { type: "orderedList", attrs: { start: number }, content: items }
      : { type: "bulletList", content: items };
    const around = this.#open[level - 1]?.items.at(-1);
    (around?.content ?? this.blocks).push(list as Block);
    this.#open[level] = { id, ordered, items };
  }
}
