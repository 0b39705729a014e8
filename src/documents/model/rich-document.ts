// The editable content of a word-processing file: a tree of plain records that
// never change in place. An edit makes new records along its path and shares the
// rest, so whatever was worked out for a node can be kept with it.
//
// `validateRichDocument` decides what is a valid document; code behind it can
// trust these types. An attribute that is absent or null is not set.

import type { DocumentLayout } from "./layout";
import type { LigatureSetting } from "./ligatures";
import type { LineRule } from "./line-spacing";
import type { DocumentReview } from "./review-state";

export type RichDocument = {
  kind: "document";
  doc: DocNode;
  layout?: DocumentLayout;
  review?: DocumentReview;
  title?: string;
};

// ── Nodes ────────────────────────────────────────────────────────────────────

type Node<Type extends string, Attributes = NoAttributes> = {
  type: Type;
  attrs?: Attributes;
  marks?: Mark[]; // of a paragraph without text: its font, and what is typed there begins with it
  text?: undefined;
};

type Leaf<Type extends string, Attributes = NoAttributes> = Node<Type, Attributes> & {
  content?: never[];
};

type NoAttributes = Record<string, never>;

/** The root of every document, and nowhere else. */
export type DocNode = Node<"doc", Record<string, unknown>> & { content?: BlockNode[] };

export type ParagraphNode = Node<"paragraph", ParagraphAttributes> & { content?: InlineNode[] };
export type HeadingNode = Node<"heading", HeadingAttributes> & {
  attrs: HeadingAttributes;
  content?: InlineNode[];
};
export type CodeBlockNode = Node<"codeBlock", ParagraphAttributes> & {
  content?: (TextNode | HardBreakNode)[];
};

export type BulletListNode = Node<"bulletList"> & { content?: ListItemNode[] };
export type OrderedListNode = Node<"orderedList", { start?: number }> & {
  content?: ListItemNode[];
};
export type ListItemNode = Node<"listItem"> & { content?: BlockNode[] };
type BlockquoteNode = Node<"blockquote"> & { content?: BlockNode[] };

export type HorizontalRuleNode = Leaf<"horizontalRule">;
export type PageBreakNode = Leaf<"pageBreak">;
type BibliographyNode = Leaf<"bibliography">;
type TableOfContentsNode = Leaf<"tableOfContents", { levels: number }> & {
  attrs: { levels: number }; // lists the headings of level 1 to this one
};
export type ImageNode = Leaf<"image", ImageAttributes> & { attrs: ImageAttributes };

export type TableNode = Node<"table", TableAttributes> & { content?: TableRowNode[] };
export type TableRowNode = Node<"tableRow"> & { content?: CellNode[] };
type TableCellNode = Node<"tableCell", CellAttributes> & { content?: BlockNode[] };
type TableHeaderNode = Node<"tableHeader", CellAttributes> & { content?: BlockNode[] };
export type CellNode = TableCellNode | TableHeaderNode;

export type TextNode = {
  type: "text";
  text: string;
  attrs?: NoAttributes;
  marks?: Mark[];
  content?: never[];
};
export type HardBreakNode = Leaf<"hardBreak">;
export type FootnoteNode = Leaf<"footnote", NoteAttributes> & { attrs: NoteAttributes };
export type EndnoteNode = Leaf<"endnote", NoteAttributes> & { attrs: NoteAttributes };
export type CitationNode = Leaf<"citation", CitationAttributes> & { attrs: CitationAttributes };

export type InlineNode = TextNode | HardBreakNode | EndnoteNode | FootnoteNode | CitationNode;

export type BlockNode =
  | ParagraphNode
  | HeadingNode
  | BulletListNode
  | OrderedListNode
  | BlockquoteNode
  | CodeBlockNode
  | HorizontalRuleNode
  | TableNode
  | PageBreakNode
  | ImageNode
  | TableOfContentsNode
  | BibliographyNode;

export type RichDocumentNode =
  DocNode | BlockNode | ListItemNode | TableRowNode | CellNode | InlineNode;

export type NodeType = RichDocumentNode["type"];

// ── Attributes ───────────────────────────────────────────────────────────────

export type Alignment = "left" | "center" | "right" | "justify";

export type ParagraphAttributes = {
  textAlign?: Alignment | "" | null; // not set means left
  lineRule?: LineRule | null;
  lineHeight?: number | null; // lines
  lineSpacing?: number | null; // points, for the rules "atLeast" and "exact"
  spaceBefore?: number | null; // points, like all lengths below
  spaceAfter?: number | null;
  indentLeft?: number | null;
  indentRight?: number | null;
  indentFirst?: number | null; // negative for a hanging indentation
  keepNext?: boolean | null;
  keepLines?: boolean | null;
  widowControl?: boolean | null;
  pageBreakBefore?: boolean | null;
};

type HeadingAttributes = ParagraphAttributes & { level: number }; // 1 to 6

export type ImageAttributes = {
  src: string; // a data URL of PNG or JPEG bytes; nothing outside is ever referenced
  alt?: string;
  width?: number | null; // pixels of 1/96 inch; not set means the picture's own size
  height?: number | null;
  textAlign?: Alignment | "" | null;
};

export type CellMargins = { top?: number; right?: number; bottom?: number; left?: number }; // points

export type TableWidth = {
  kind: "auto" | "percent" | "points"; // "auto" is as wide as the grid
  value: number;
};

export type TableAttributes = {
  wordTableGrid?: number[] | null; // column widths in twips (1/1440 inch)
  wordTableWidth?: TableWidth | null; // not set means 100 percent
  wordTableBorderMode?: "none" | "single-auto" | "single-black" | null; // not set: "single-auto"
  wordTableAutoFit?: boolean | null; // false fixes the columns
  wordTableMargins?: CellMargins | null;
};

export type CellAttributes = {
  colspan?: number;
  rowspan?: number;
  wordCellMargins?: CellMargins | null;
};

type NoteAttributes = { text: string };

export type CitationAttributes = {
  key: string; // one key names one source
  author: string;
  year: string;
  title: string;
  publisher: string; // may be empty
};

// ── Marks ────────────────────────────────────────────────────────────────────

export type SimpleMarkType =
  "bold" | "italic" | "underline" | "strike" | "superscript" | "subscript" | "code";

export type SimpleMark = { type: SimpleMarkType; attrs?: NoAttributes };
export type TextStyleMark = { type: "textStyle"; attrs?: TextStyleAttributes };
export type LinkMark = { type: "link"; attrs: { href: string } }; // https: or mailto:

/** A tracked change. Several runs may carry the same id: they are one change. */
export type TrackedChangeMark = {
  type: "insertion" | "deletion";
  attrs: { id: number; author: string; date: string }; // date as in 2024-05-31T09:00:00Z
};

/** Ties a run to the root comment with that id. */
export type CommentMark = { type: "comment"; attrs: { id: number } };

export type Mark = SimpleMark | TextStyleMark | LinkMark | TrackedChangeMark | CommentMark;
export type MarkType = Mark["type"];

export type TextStyleAttributes = {
  color?: string | null; // "#" and six hexadecimal digits
  backgroundColor?: string | null;
  colorAutomatic?: boolean | null; // true wins over `color`
  fontFamily?: string | null;
  fontSize?: string | null; // "10.5pt" or "14px"
  ligatures?: LigatureSetting | null;
};

/** A new body tree each time: one empty paragraph. */
export function blankDocument(): DocNode {
  return { type: "doc", content: [{ type: "paragraph" }] };
}
