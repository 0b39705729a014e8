// Builds the nested lists of the model from paragraphs that each name a list and a
// level. One count runs through the whole document; the lists themselves end with the
// body or the table cell that holds them.

import type { OfficeFiles } from "../../../../core/office/office-files";
import type { XmlElement } from "../../../../core/office/xml/xml-tree";
import { largestListStart } from "../../../model/node-rules";
import type {
  BlockNode,
  BulletListNode,
  ListItemNode,
  OrderedListNode,
} from "../../../model/rich-document";
import type { ImportIssues } from "../word-values";
import { wordListSequence, type ListCounter, type WordListDefinition } from "./list-sequence";
import { wordCommentNumbering, type WordNumbering } from "./numbering";
import type { ParagraphNumber } from "./paragraph-number";

export type WordLists = {
  issues: ImportIssues;
  numbering: WordNumbering;
  count: ListCounter;
  stories: Map<string, XmlElement>; // the body or cell where each count is used
};

export function wordLists(files: OfficeFiles, issues: ImportIssues): WordLists {
  return {
    issues,
    numbering: wordCommentNumbering(files, issues, { maximumStart: largestListStart }),
    count: wordListSequence(),
    stories: new Map(),
  };
}

type OpenList = { id: string; ordered: boolean; items: ListItemNode[] };

/** The blocks of one body or cell. */
export class BlockList {
  readonly blocks: BlockNode[] = [];
  readonly #story: XmlElement;
  readonly #lists: WordLists;
  #open: OpenList[] = []; // by level

  constructor(story: XmlElement, lists: WordLists) {
    this.#story = story;
    this.#lists = lists;
  }

  /** Adds a block that ends all lists. */
  add(block: BlockNode): void {
    this.#open = [];
    this.blocks.push(block);
  }

  /** Adds a block as an item of its list, or as a plain block where the model has no such list. */
  addItem(block: BlockNode, { id, level }: ParagraphNumber): void {
    const { issues, numbering, count } = this.#lists;
    const definition = numbering(id, level);
    if (!definition) {
      issues.add("unsupported numbering styles");
      return this.add(block);
    }
    this.#recordStory(definition);
    const number = count(definition);
    this.#open.length = Math.min(this.#open.length, level + 1);
    const { ordered } = definition;
    let list = this.#open[level];
    if (list?.id !== id || list.ordered !== ordered) {
      if (ordered && number > largestListStart) {
        issues.add("Word continuation exceeds the supported list start limit");
        return this.add(block);
      }
      list = { id, ordered, items: [] };
      this.#begin(list, level, number);
    }
    list.items.push({ type: "listItem", content: [block] });
  }

  #begin({ id, ordered, items }: OpenList, level: number, start: number): void {
    const node: OrderedListNode | BulletListNode = ordered
      ? { type: "orderedList", attrs: { start }, content: items }
      : { type: "bulletList", content: items };
    const item = this.#open[level - 1]?.items.at(-1);
    if (level > 0 && !item) this.#lists.issues.add("discontinuous list nesting");
    (item?.content ?? this.blocks).push(node);
    this.#open[level] = { id, ordered, items };
  }

  /** Word counts on from the text into a table cell; the model's lists can't say so. */
  #recordStory({ identity, ordered }: WordListDefinition): void {
    const { stories, issues } = this.#lists;
    const isElsewhere = (stories.get(identity) ?? this.#story) !== this.#story;
    if (ordered && isElsewhere)
      issues.add("unqualified numbering shared across table-cell stories");
    else stories.set(identity, this.#story);
  }
}
