// Blocks of the toolkit whose rules are narrower than those of documents: here a
// list item may begin with a table, and program text may be bold, commented and
// broken into lines.

import { CodeBlock as ToolkitCodeBlock } from "@tiptap/extension-code-block";
import {
  ListItem as ToolkitListItem,
  OrderedList as ToolkitOrderedList,
} from "@tiptap/extension-list";

export const largestListStart = 100_000;

export const ListItem = ToolkitListItem.extend({ content: "block+" });

export const OrderedList = ToolkitOrderedList.extend({
  addAttributes: () => ({
    start: {
      default: 1,
      parseHTML: (list: HTMLElement) =>
        listStart(Number.parseInt(list.getAttribute("start") ?? "1")),
    },
  }),
});

/** The nearest number that a list may begin with. */
export function listStart(start: number): number {
  return Math.min(Math.max(Math.trunc(start) || 1, 1), largestListStart);
}

export const CodeBlock = ToolkitCodeBlock.extend({
  content: "(text | hardBreak)*",
  marks: "_",
  addAttributes: () => ({}),
  renderHTML: ({ HTMLAttributes }) => ["pre", HTMLAttributes, ["code", 0]],
});
