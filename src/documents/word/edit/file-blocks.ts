// The blocks of a document as a Word file has them: paragraphs, tables, pictures and page breaks.
// Quotes, program text, lines, contents and sources are paragraphs there, too. An item of a list is
// one paragraph; what else it holds but lists stands between two parts of its list.

import {
  bibliographyLabel,
  citationLabel,
  listedHeadings,
  referenceItems,
  type ReferenceItems,
} from "../../model/references";
import type {
  BlockNode,
  BulletListNode,
  CodeBlockNode,
  HeadingNode,
  ImageNode,
  InlineNode,
  ListItemNode,
  Mark,
  OrderedListNode,
  PageBreakNode,
  ParagraphNode,
  RichDocument,
  TableNode,
} from "../../model/rich-document";
import { codeFont, codeSize, contentsIndent, headingSizes } from "../../model/text-look";
import { listIndent, markWidth } from "../write/list-definitions";
import { quoteIndent, type ParagraphLine } from "../write/paragraphs";

/** With what no paragraph of the model has. */
export type TextBlock = (ParagraphNode | HeadingNode) & {
  line?: ParagraphLine;
  contents?: ContentsPlace;
};

/** In the contents, which other programs make anew from their first paragraph to the last. */
export type ContentsPlace = { levels: number; isFirst: boolean; isLast: boolean };

/** A numbered one may go on counting behind others, of which this is the first. */
export type ListNode = (BulletListNode | OrderedListNode) & { first?: ListNode | undefined };

/** A block with the lists that it is an item of, the outermost first. */
export type Leaf = {
  block: TextBlock | TableNode | ImageNode | PageBreakNode;
  lists: readonly ListNode[];
};

export const isTextBlock = (block: BlockNode): block is TextBlock =>
  block.type === "paragraph" || block.type === "heading";

const isList = (block: BlockNode): block is ListNode =>
  block.type === "bulletList" || block.type === "orderedList";

/** Each is one element of the file. */
export function leafBlocks(blocks: readonly BlockNode[], lists: readonly ListNode[] = []): Leaf[] {
  return blocks.flatMap((block) =>
    isList(block)
      ? (block.content ?? []).flatMap(({ content = [] }) => leafBlocks(content, [...lists, block]))
      : { block: block as Leaf["block"], lists },
  );
}

// ── From the model ───────────────────────────────────────────────────────────

/** Blocks that a file has, too, stay the same records. */
export function fileBlocks(model: RichDocument): RichDocument {
  const around = { quotes: 0, lists: 0, hasMark: false, references: referenceItems(model.doc) };
  const content = blocksOf(model.doc.content, around);
  return { ...model, doc: { ...model.doc, content: content.length > 0 ? content : [emptyLine] } };
}

type Around = {
  quotes: number;
  lists: number;
  hasMark: boolean; // it is the first in its item
  references: ReferenceItems;
};

/** The last numbered list among the blocks, and the number with which another one goes on. */
type Numbered = { first?: ListNode | undefined; next?: number };

function blocksOf(blocks: readonly BlockNode[] = [], around: Around): BlockNode[] {
  const result: BlockNode[] = [];
  const numbered: Numbered = {};
  blocks.forEach((block, at) => {
    const place = { ...around, hasMark: around.hasMark && at === 0 };
    for (const part of partsOf(block, place, numbered)) {
      // Two tables that touch would become one.
      if (part.type === "table" && result.at(-1)?.type === "table") result.push(emptyLine);
      result.push(part);
    }
  });
  return result;
}

const emptyLine: ParagraphNode = { type: "paragraph" };

function partsOf(block: BlockNode, around: Around, numbered: Numbered): BlockNode[] {
  switch (block.type) {
    case "paragraph":
    case "heading":
      return [placed(withSources(block), around)];
    case "codeBlock":
      return [placed(programText(block), around)];
    case "blockquote":
      return blocksOf(block.content, { ...around, quotes: around.quotes + 1 });
    case "bulletList":
    case "orderedList":
      return listParts(block, around, numbered);
    case "table":
      return [withClosedCells(block, around)];
    case "horizontalRule":
      return [{ ...emptyLine, line: "rule" } as TextBlock];
    case "tableOfContents":
      return contents(block.attrs.levels, around.references);
    case "bibliography":
      return sources(around.references);
    case "image":
    case "pageBreak":
      return [block];
  }
}

function placed(block: TextBlock, { quotes, lists, hasMark }: Around): TextBlock {
  const isQuoted = quotes > 0;
  if (!isQuoted && (lists === 0 || hasMark)) return block;
  const left = (lists > 0 ? listIndent(lists - 1) : 0) + quoteIndent * quotes;
  const result = indented(block, left, hasMark);
  return isQuoted ? { ...result, line: "quote" } : result;
}

/** Unless it has an indentation of its own. Lengths are in twips. */
function indented(block: TextBlock, left: number, hasMark: boolean): TextBlock {
  const { indentLeft, indentRight, indentFirst } = block.attrs ?? {};
  if (indentLeft != null || indentRight != null || indentFirst != null) return block;
  const indent = { indentLeft: left / 20, indentFirst: hasMark ? -markWidth / 20 : 0 };
  return { ...block, attrs: { ...block.attrs, ...indent } } as TextBlock;
}

// ── Text ─────────────────────────────────────────────────────────────────────

function withSources(block: ParagraphNode | HeadingNode): TextBlock {
  if (!block.content?.some(({ type }) => type === "citation")) return block;
  const content = block.content.map((node): InlineNode =>
    node.type === "citation"
      ? { type: "text", text: citationLabel(node.attrs), marks: node.marks ?? [] }
      : node,
  );
  return { ...block, content };
}

const codeLook: Mark = {
  type: "textStyle",
  attrs: { fontFamily: codeFont, fontSize: `${codeSize}pt` },
};

function programText({ content = [], attrs = {} }: CodeBlockNode): TextBlock {
  const withLook = content.map((node) => ({ ...node, marks: [codeLook, ...(node.marks ?? [])] }));
  return { type: "paragraph", attrs, marks: [codeLook], content: withLook };
}

const line = (text: string, ...marks: Mark[]): ParagraphNode => ({
  type: "paragraph",
  content: text === "" ? [] : [{ type: "text", text, marks }],
});

const contentsTitle = line(
  "Contents",
  { type: "bold" },
  { type: "textStyle", attrs: { fontSize: `${headingSizes[1]}pt` } },
);

function contents(levels: number, { headings }: ReferenceItems): TextBlock[] {
  const listed = listedHeadings(headings, levels);
  const entries = listed.length > 0 ? listed : [{ level: 1, title: "" }];
  const last = entries.length - 1;
  const lines = entries.map(({ level, title }, at) => ({
    ...line(title),
    attrs: { indentLeft: contentsIndent * (level - 1) },
    contents: { levels, isFirst: at === 0, isLast: at === last },
  }));
  return [contentsTitle, ...lines];
}

function sources({ citations }: ReferenceItems): TextBlock[] {
  const title: HeadingNode = { ...line("References"), type: "heading", attrs: { level: 1 } };
  return [title, ...citations.map((source) => line(bibliographyLabel(source)))];
}

// ── Tables and lists ─────────────────────────────────────────────────────────

/** A cell ends with a paragraph. */
function withClosedCells(table: TableNode, { references }: Around): TableNode {
  const around = { quotes: 0, lists: 0, hasMark: false, references };
  const content = table.content?.map((row) => ({
    ...row,
    content: row.content?.map((cell) => {
      const blocks = blocksOf(cell.content, around);
      const isOpen = blocks.length === 0 || blocks.at(-1)!.type === "table";
      return { ...cell, content: isOpen ? [...blocks, emptyLine] : blocks };
    }),
  }));
  return { ...table, content } as TableNode;
}

function listParts(list: ListNode, around: Around, numbered: Numbered): BlockNode[] {
  const { content: items = [] } = list;
  const start = startOf(list);
  const isNumbered = list.type === "orderedList";
  let first = isNumbered && start === numbered.next ? numbered.first : undefined;
  const parts: BlockNode[] = [];
  let open: ListItemNode[] = [];

  function close(next: number) {
    if (open.length === 0) return;
    const attrs = isNumbered ? { attrs: { start: start + next - open.length } } : {};
    const part = { ...list, ...attrs, content: open, first } as ListNode;
    parts.push(part);
    if (isNumbered) first ??= part;
    open = [];
  }

  items.forEach(({ content }, at) => {
    const inside = blocksOf(content, { ...around, lists: around.lists + 1, hasMark: true });
    const [text, ...below] = inside[0] && isTextBlock(inside[0]) ? inside : [emptyLine, ...inside];
    const end = below.findIndex((block) => !isList(block));
    const held = end < 0 ? below : below.slice(0, end);
    open.push({ type: "listItem", content: [text!, ...held] });
    if (end < 0) return;
    close(at + 1);
    parts.push(...below.slice(end).map((block) => outside(block, around.lists + 1)));
  });
  close(items.length);
  if (isNumbered) Object.assign(numbered, { first, next: start + items.length });
  return parts;
}

export const startOf = (list: ListNode) => (list.type === "orderedList" && list.attrs?.start) || 1;

/** A list within another one that has ended stands as far in as before. */
function outside(block: BlockNode, level: number): BlockNode {
  if (!isList(block)) return block;
  const content = block.content?.map(({ content = [], ...item }) => {
    const [text, ...below] = content as [TextBlock, ...ListNode[]];
    const lists = below.map((list) => outside(list, level + 1));
    return { ...item, content: [indented(text, listIndent(level), true), ...lists] };
  });
  return { ...block, content, first: undefined } as ListNode;
}
