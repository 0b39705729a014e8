// Cuts what holds a block: lists, quotes, sections, columns.

import { continuedItem } from "../page/print-document";

/** The block becomes the first in all that holds it. Gives what stands in the root then. */
export function splitBefore(block: HTMLElement, root: Element): HTMLElement {
  let first = block;
  for (; first.parentElement !== root; first = first.parentElement!)
    if (first.previousElementSibling) splitHolder(first);
  return first;
}

/** What stands before the block goes into a holder of its own. */
function splitHolder(first: HTMLElement) {
  const holder = first.parentElement!;
  const before = holder.cloneNode() as HTMLElement;
  if (holder instanceof HTMLOListElement) holder.start = numberOf(first, holder);
  while (holder.firstChild !== first) before.append(holder.firstChild!);
  if (holder instanceof HTMLLIElement) holder.classList.add(continuedItem);
  holder.before(before);
}

/** The rest of an item has the number of its beginning. */
function numberOf(item: Element, { children, start }: HTMLOListElement): number {
  const others = Array.from(children).slice(1);
  const before = others.slice(0, others.indexOf(item) + 1);
  return start + before.filter(({ classList }) => !classList.contains(continuedItem)).length;
}
