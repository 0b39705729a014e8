// Blocks of the toolkit whose rules are narrower than those of documents: here a
// list item may begin with a table, and program text may be bold, commented and
// broken into lines.

import { commands, type InputRule } from "@tiptap/core";
import { CodeBlock as ToolkitCodeBlock } from "@tiptap/extension-code-block";
import {
  ListItem as ToolkitListItem,
  OrderedList as ToolkitOrderedList,
} from "@tiptap/extension-list";
import { Fragment, Slice } from "@tiptap/pm/model";
import { Plugin, type Transaction } from "@tiptap/pm/state";
import { ReplaceAroundStep } from "@tiptap/pm/transform";
import { isList } from "../edits/join-lines";
import { keepCounting, listsAround } from "./one-count";

const largestListStart = 100_000;

/**
 * "1. " and "- " begin a list, as people know it. These are all signs that the toolkit may take for
 * commands: its other rules take them out of "> 100 pieces" and "5 * 3 * 2".
 */
export const listsBeginAsTyped = ["orderedList", "bulletList"];

export const ListItem = ToolkitListItem.extend({
  content: "block+",
  addExtensions: () => [], // in which Delete would raise the items below, and draw up no line
  /** Shift+Tab stops at the first level: one more would tear the list apart. */
  addKeyboardShortcuts() {
    const { editor, name } = this;
    const lift = () => {
      const { $from, $to } = editor.state.selection;
      const list = $from.blockRange($to, ({ firstChild }) => firstChild?.type.name === name);
      const isSubList = list && $from.node(list.depth - 1).type.name === name;
      return !!isSubList && editor.commands.liftListItem(name);
    };
    return { ...this.parent?.(), "Shift-Tab": lift };
  },
  addCommands: () => ({
    sinkListItem: (type) => (props) => lowerLine(props.tr) || commands.sinkListItem(type)(props),
  }),
});

/** A line with items below it becomes the first of them: they keep their levels. */
function lowerLine(tr: Transaction): boolean {
  const { $from, $to } = tr.selection;
  const item = $from.node(-1);
  const list = item?.lastChild;
  const isInItem = $from.sameParent($to) && item?.type.name === "listItem";
  if (!isInItem || !list || !isList(list) || $from.index(-2) === 0) return false;
  const [start, end] = [$from.start(-1), $from.end(-1) - list.nodeSize];
  const place = item.copy(Fragment.from(list.copy(Fragment.from(item.copy()))));
  const slice = new Slice(Fragment.from(place), 1, 2);
  tr.step(new ReplaceAroundStep(start - 2, end + 1, start, end, slice, 2, true));
  if (tr.doc.resolve(start - 2).nodeBefore?.type === list.type) tr.join(start - 2);
  return true;
}

export const OrderedList = ToolkitOrderedList.extend({
  addAttributes: () => ({
    start: {
      default: 1,
      parseHTML: (list: HTMLElement) =>
        listStart(Number.parseInt(list.getAttribute("start") ?? "1")),
    },
  }),
  addInputRules() {
    return numberedAsTyped(this.parent?.());
  },
  // Plain text is pasted as it is, also where it begins with a number.
  addProseMirrorPlugins: () => [new Plugin({ appendTransaction: keepCounting })],
});

/**
 * The toolkit's rules, which make a list at any number, for those alone that begin one or go on
 * with one above. So "3. May" stays text.
 */
function numberedAsTyped(rules: InputRule[] = []): InputRule[] {
  for (const rule of rules) {
    const { handler: makeList } = rule;
    rule.handler = (typed) => {
      const [, number] = typed.match;
      const { $from } = typed.state.selection;
      const above = listsAround($from, -1, "orderedList").findLast(({ to }) => to < $from.pos);
      return number === "1" || number === String(above?.next) ? makeList(typed) : null;
    };
  }
  return rules;
}

/** The nearest number that a list may begin with. */
function listStart(start: number): number {
  return Math.min(Math.max(Math.trunc(start) || 1, 1), largestListStart);
}

export const CodeBlock = ToolkitCodeBlock.extend({
  content: "(text | hardBreak)*",
  marks: "_",
  addAttributes: () => ({}),
  parseHTML: () => [{ tag: "pre", preserveWhitespace: "full", contentElement: codeElement }],
  renderHTML: ({ HTMLAttributes }) => ["pre", HTMLAttributes, ["code", 0]],
});

/** Around a whole block, `code` says nothing more than `pre` does. */
function codeElement(block: HTMLElement): HTMLElement {
  const code = block.firstElementChild;
  return code?.tagName === "CODE" && block.children.length === 1 ? (code as HTMLElement) : block;
}
