// Items of a Word file have one paragraph. A second one stands between two lists there, as far
// in as the text of the item.

import type { BlockNode, ListItemNode, RichDocument } from "../../model/rich-document";
import { listIndent } from "../write/list-definitions";
import { isTextBlock, type ListNode, type TextBlock } from "./leaf-blocks";

/** The document with such paragraphs where the file has them. Lists within lists stay as they are. */
export function itemsApart(model: RichDocument): RichDocument {
  const content = model.doc.content?.flatMap((block) =>
    block.type === "bulletList" || block.type === "orderedList" ? partsOf(block) : [block],
  );
  return { ...model, doc: { ...model.doc, content } };
}

function partsOf(list: ListNode): BlockNode[] {
  const items = list.content ?? [];
  const parts: BlockNode[] = [];
  let next = 0; // the first item that is in no part yet
  items.forEach((item, at) => {
    const { content = [] } = item;
    const end = content.findIndex((block, index) => index > 0 && isTextBlock(block));
    const more = content.slice(end);
    if (end < 0 || !more.every(isTextBlock)) return;
    const last = { ...item, content: content.slice(0, end) };
    parts.push(partOf(list, next, [...items.slice(next, at), last]), ...more.map(indented));
    next = at + 1;
  });
  if (next === 0) return [list];
  return next < items.length ? [...parts, partOf(list, next, items.slice(next))] : parts;
}

/** It goes on counting. */
function partOf(list: ListNode, first: number, content: ListItemNode[]): ListNode {
  if (list.type === "bulletList") return { ...list, content };
  return { ...list, attrs: { start: (list.attrs?.start ?? 1) + first }, content };
}

function indented(block: TextBlock): TextBlock {
  const indentLeft = block.attrs?.indentLeft ?? listIndent(0) / 20;
  return { ...block, attrs: { ...block.attrs, indentLeft } } as TextBlock;
}
