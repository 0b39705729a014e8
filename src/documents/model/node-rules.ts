// What each node of a document may hold and say, looked at by itself. The limits
// of the whole document are held by its validation.

import { validateDocumentCellMargins } from "../tables/cell-margins";
import { documentTableColumnWidths } from "../tables/column-widths";
import { isSpan, documentTableGridLayout } from "../tables/grid-layout";
import { validateDocumentTableFormat } from "../tables/table-format";
import { validateParagraphLineSpacing } from "./line-spacing";
import { checkMarks } from "./mark-rules";
import { isHeadingLevel, validateReference } from "./references";
import type { NodeType, TableNode } from "./rich-document";
import { hasControl, isCleanText } from "./text-controls";

export const longestText = 100_000; // of one run
const mostChildren = 5_000;
export const longestDescription = 1_000; // of a picture, like the next
export const longestSide = 8_000; // pixels
const largestLength = 720; // points
const largestHanging = 144; // points
export const largestListStart = 100_000;

const alignments = ["left", "center", "right", "justify"];
const lengths = ["spaceBefore", "spaceAfter", "indentLeft", "indentRight"];
const flags = ["keepNext", "keepLines", "widowControl", "pageBreakBefore"];

/** A node of a tree that nobody has checked yet. */
export type LooseNode = {
  type: NodeType;
  text?: unknown;
  content?: LooseNode[];
  marks?: unknown;
  attrs?: Record<string, unknown>;
};

// ── Which node may stand in which ────────────────────────────────────────────

const blocks = new Set<string>([
  "paragraph",
  "heading",
  "bulletList",
  "orderedList",
  "blockquote",
  "codeBlock",
  "horizontalRule",
  "table",
  "pageBreak",
  "image",
  "tableOfContents",
  "bibliography",
]);
const inlines = new Set<string>(["text", "hardBreak", "endnote", "footnote", "citation"]);
const nothing = new Set<string>();

const childrenOf = new Map<string, ReadonlySet<string>>([
  ["doc", blocks],
  ["paragraph", inlines],
  ["heading", inlines],
  ["codeBlock", new Set(["text", "hardBreak"])],
  ["text", nothing],
  ["hardBreak", nothing],
  ["bulletList", new Set(["listItem"])],
  ["orderedList", new Set(["listItem"])],
  ["listItem", blocks],
  ["blockquote", blocks],
  ["horizontalRule", nothing],
  ["pageBreak", nothing],
  ["table", new Set(["tableRow"])],
  ["tableRow", new Set(["tableCell", "tableHeader"])],
  ["tableCell", blocks],
  ["tableHeader", blocks],
  ["image", nothing],
  ["endnote", nothing],
  ["footnote", nothing],
  ["citation", nothing],
  ["tableOfContents", nothing],
  ["bibliography", nothing],
]);

export function isNode(value: unknown): value is LooseNode {
  if (typeof value !== "object" || value === null) return false;
  const { type, attrs } = value as { type?: unknown; attrs?: unknown };
  return childrenOf.has(type as string) && (attrs == null || typeof attrs === "object");
}

// ── The rules in the order in which they are checked ─────────────────────────

export function checkText({ text }: LooseNode): void {
  if (!isCleanText(text) || text.length > longestText) throw new Error("Invalid document text.");
}

export function checkNode(node: LooseNode): void {
  if (node.content !== undefined) checkChildren(node.type, node.content);
  if (node.marks !== undefined) checkMarks(node.marks);
  validateReference(node);
  if (node.attrs) checkAttributes(node.type, node.attrs);
  checkType(node, node.attrs ?? {});
}

function checkChildren(type: string, content: unknown): void {
  if (!Array.isArray(content) || content.length > mostChildren)
    throw new Error("Document contains too many elements.");
  const allowed = childrenOf.get(type)!;
  for (const child of content)
    if (!allowed.has(child?.type))
      throw new Error("Document contains an invalid element hierarchy.");
}

/** These count on whatever node carries them. */
function checkAttributes(type: NodeType, attrs: Record<string, unknown>): void {
  const isLength = (value: unknown, least = 0) =>
    value == null || (typeof value === "number" && value >= least && value <= largestLength);

  if (attrs.textAlign && !alignments.includes(attrs.textAlign as string))
    throw new Error("Invalid alignment.");
  validateParagraphLineSpacing(attrs);
  if (type === "image") checkPictureAttributes(attrs);
  if (!lengths.every((name) => isLength(attrs[name])))
    throw new Error("Invalid paragraph spacing or indentation.");
  if (!isLength(attrs.indentFirst, -largestHanging))
    throw new Error("Invalid first-line indentation.");
  if (!flags.every((name) => attrs[name] == null || typeof attrs[name] === "boolean"))
    throw new Error("Invalid paragraph pagination.");
}

function checkPictureAttributes({ alt, width, height }: Record<string, unknown>): void {
  const isDescription =
    typeof alt === "string" && alt.length <= longestDescription && !hasControl(alt);
  if (alt !== undefined && !isDescription)
    throw new Error("Use picture descriptions up to 1,000 characters.");
  const isSide = (side: unknown) =>
    side == null || (typeof side === "number" && side > 0 && side <= longestSide);
  if (!isSide(width) || !isSide(height)) throw new Error("Invalid picture dimensions.");
}

function checkType(node: LooseNode, attrs: Record<string, unknown>): void {
  switch (node.type) {
    case "heading":
      if (!isHeadingLevel(attrs.level)) throw new Error("Invalid heading.");
      return;
    case "orderedList":
      if (attrs.start !== undefined && !isListStart(attrs.start))
        throw new Error("Invalid list start.");
      return;
    case "table":
      // Every table has a consistent grid before any of its cells is visited.
      validateDocumentTableFormat(attrs);
      documentTableGridLayout(node as TableNode);
      documentTableColumnWidths(node as TableNode);
      return;
    case "tableCell":
    case "tableHeader":
      validateDocumentCellMargins(attrs.wordCellMargins);
      for (const span of [attrs.colspan, attrs.rowspan])
        if (span !== undefined && !isSpan(span)) throw new Error("Invalid table span.");
  }
}

function isListStart(start: unknown): boolean {
  return Number.isInteger(start) && (start as number) >= 1 && (start as number) <= largestListStart;
}
