// The lists of a Word file's text. One count runs through the whole document; the lists
// themselves end with the body or the table cell that holds them.

import type { OfficeFiles } from "../../../../core/office/office-files";
import type { XmlElement } from "../../../../core/office/xml/xml-tree";
import { largestListStart } from "../../../model/node-rules";
import type { BlockNode } from "../../../model/rich-document";
import type { ImportIssues } from "../word-values";
import { wordListSequence, type ListCounter, type WordListDefinition } from "./list-sequence";
import { NestedLists } from "./nested-lists";
import { allowedInText, wordCommentNumbering, type WordNumbering } from "./numbering";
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
    numbering: wordCommentNumbering(files, issues, allowedInText),
    count: wordListSequence(),
    stories: new Map(),
  };
}

/** The blocks of one body or cell. */
export class BlockList {
  readonly #nested = new NestedLists<BlockNode>();
  readonly #story: XmlElement;
  readonly #lists: WordLists;

  constructor(story: XmlElement, lists: WordLists) {
    this.#story = story;
    this.#lists = lists;
  }

  get blocks(): BlockNode[] {
    return this.#nested.blocks;
  }

  /** Adds a block that ends all lists. */
  add(block: BlockNode): void {
    this.#nested.add(block);
  }

  /** Adds a block as an item of its list, or as a plain block where the model has no such list. */
  addItem(block: BlockNode, { id, level }: ParagraphNumber): void {
    const { issues, numbering, count } = this.#lists;
    const definition = numbering(id, level);
    if (definition === "none") return this.add(block);
    if (!definition) {
      issues.add("unsupported numbering styles");
      return this.add(block);
    }
    this.#recordStory(definition);
    const { ordered } = definition;
    const place = { id, level, ordered, number: count(definition) };
    if (this.#nested.begins(place)) {
      if (ordered && place.number > largestListStart) {
        issues.add("Word continuation exceeds the supported list start limit");
        return this.add(block);
      }
      if (!this.#nested.hasRoom(place)) issues.add("discontinuous list nesting");
    }
    this.#nested.addItem(withoutListIndent(block, definition), place);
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

/** Some programs repeat with each item how its list is indented. */
function withoutListIndent(block: BlockNode, { indent = {} }: WordListDefinition): BlockNode {
  if (block.type !== "paragraph" && block.type !== "heading") return block;
  const { indentLeft, indentFirst, indentRight, ...others } = block.attrs ?? {};
  const isRepeated =
    indentLeft !== undefined &&
    !indentRight &&
    indentLeft === indent.indentLeft &&
    (indentFirst ?? indent.indentFirst) === indent.indentFirst;
  return isRepeated ? ({ ...block, attrs: others } as BlockNode) : block;
}
