// The blocks of a document as a Word file has them: one element for each, and lists only as
// what the paragraphs say of themselves.

import type {
  BlockNode,
  BulletListNode,
  HeadingNode,
  HorizontalRuleNode,
  ImageNode,
  OrderedListNode,
  PageBreakNode,
  ParagraphNode,
  TableNode,
} from "../../model/rich-document";

export type ListNode = BulletListNode | OrderedListNode;
export type TextBlock = ParagraphNode | HeadingNode;

/** A block with the lists that it is an item of, the outermost first. */
export type Leaf = {
  block: TextBlock | TableNode | ImageNode | PageBreakNode | HorizontalRuleNode;
  lists: readonly ListNode[];
};

export function isTextBlock(block: BlockNode): block is TextBlock {
  return block.type === "paragraph" || block.type === "heading";
}

/** Nothing where a block takes more than one element, or one that no import gives back. */
export function leafBlocks(
  blocks: readonly BlockNode[],
  lists: readonly ListNode[] = [],
): Leaf[] | undefined {
  const leaves: Leaf[] = [];
  for (const block of blocks) {
    switch (block.type) {
      case "paragraph":
      case "heading":
      case "table":
      case "image":
      case "pageBreak":
      case "horizontalRule":
        leaves.push({ block, lists });
        break;
      case "bulletList":
      case "orderedList":
        for (const { content = [] } of block.content ?? []) {
          const [first, ...below] = content;
          const isPlain = first && isTextBlock(first) && below.every(isList);
          const inside = isPlain && leafBlocks(content, [...lists, block]);
          if (!inside) return undefined;
          leaves.push(...inside);
        }
        break;
      default:
        return undefined;
    }
  }
  return leaves;
}

const isList = ({ type }: BlockNode) => type === "bulletList" || type === "orderedList";
