// Tells whether a user would see any difference between two documents. An editor
// gives back the document it was given with defaults and nulls filled in, marks
// in another order, equal runs joined and line ends in text as breaks. All of that is
// the same document.

import { sameValue } from "../../core/model/same-value";
import { reviewDefaults } from "../review/defaults";
import { documentLayout, type DocumentLayout } from "./layout";
import { isInPoints, paragraphLineSpacing } from "./line-spacing";
import type { CommentTextMark, DocumentReview } from "./review-state";
import type {
  HardBreakNode,
  Mark,
  NodeType,
  ParagraphAttributes,
  RichDocument,
  RichDocumentNode,
  TextNode,
} from "./rich-document";

export function sameDocument(before: RichDocument, after: RichDocument): boolean {
  return before === after || sameValue(canonical(before), canonical(after));
}

export function sameNode(before: RichDocumentNode, after: RichDocumentNode): boolean {
  return before === after || sameValue(canonicalNode(before), canonicalNode(after));
}

/** The one form that all documents share which look the same to a user. */
export function canonical(model: RichDocument): RichDocument {
  return {
    kind: "document",
    doc: canonicalNode(model.doc),
    layout: canonicalLayout(model.layout),
    review: canonicalReview(model.review),
    ...(model.title ? { title: model.title } : {}),
  };
}

const canonicalNodes = new WeakMap<object, object>();

/** Nodes never change in place, so each is worked out once. */
export function canonicalNode<Node extends { type: string }>(node: Node): Node {
  const known = canonicalNodes.get(node);
  if (known) return known as Node;
  const result = normalForm(node as unknown as RichDocumentNode);
  canonicalNodes.set(node, result);
  return result as unknown as Node;
}

function normalForm(node: RichDocumentNode): RichDocumentNode {
  const result: Record<string, unknown> = { type: node.type };
  const attrs = canonicalAttributes(node.attrs, attributesOf[node.type]);
  if (attrs) result.attrs = attrs;
  const content = canonicalContent(node);
  if (content.length > 0) result.content = content;
  const isEmptyLine =
    content.length === 0 && (node.type === "paragraph" || node.type === "heading");
  const marks = isEmptyLine || showsMarks.has(node.type) ? canonicalMarks(node.marks) : [];
  if (marks.length > 0) result.marks = marks;
  if (node.type === "text") result.text = node.text.replace(/\r\n?/g, "\n");
  return result as unknown as RichDocumentNode;
}

/** Those of blocks show nowhere, but for the font of a line without text. */
const showsMarks = new Set<NodeType>(["text", "hardBreak", "footnote", "endnote", "citation"]);

/** Where text is typed, nothing at all becomes one empty paragraph. */
const emptyParagraph: RichDocumentNode = { type: "paragraph" };
const emptyItem: RichDocumentNode = { type: "listItem", content: [{ type: "paragraph" }] };
const heldOpenBy = new Map<NodeType, RichDocumentNode>([
  ["doc", emptyParagraph],
  ["blockquote", emptyParagraph],
  ["listItem", emptyParagraph],
  ["tableCell", emptyParagraph],
  ["tableHeader", emptyParagraph],
  ["bulletList", emptyItem],
  ["orderedList", emptyItem],
]);

function canonicalContent(node: RichDocumentNode): RichDocumentNode[] {
  const content: RichDocumentNode[] = [];
  for (const child of node.content ?? []) {
    const isText = child.type === "text" || child.type === "hardBreak";
    const next = isText ? normalForm(asText(child)) : canonicalNode<RichDocumentNode>(child);
    if (next.type !== "text") {
      content.push(next);
      continue;
    }
    if (next.text === "") continue;
    const last = content.at(-1);
    if (last?.type === "text" && sameValue(last.marks, next.marks))
      content[content.length - 1] = { ...last, text: last.text + next.text };
    else content.push(next);
  }
  const filling = heldOpenBy.get(node.type);
  return content.length === 0 && filling ? [filling] : content;
}

/** A break looks like a line end in text, and Word files hold the same for both. */
function asText(node: TextNode | HardBreakNode): TextNode {
  return node.type === "text" ? node : { ...node, type: "text", text: "\n" };
}

function canonicalMarks(marks: readonly Mark[] = []): Mark[] {
  const byKey = new Map<string, Mark>();
  for (const { type, attrs } of marks) {
    const set = canonicalAttributes(attrs, markAttributes[type]);
    if (type === "textStyle" && !set) continue;
    const mark = (set ? { type, attrs: set } : { type }) as Mark;
    byKey.set(JSON.stringify(mark), mark);
  }
  if (byKey.size < 2) return [...byKey.values()];
  return [...byKey].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, mark]) => mark);
}

// ── Attributes ───────────────────────────────────────────────────────────────

const paragraphAttributes = [
  "textAlign",
  "lineRule",
  "lineHeight",
  "lineSpacing",
  "spaceBefore",
  "spaceAfter",
  "indentLeft",
  "indentRight",
  "indentFirst",
  "keepNext",
  "keepLines",
  "widowControl",
  "pageBreakBefore",
];
const cellAttributes = ["colspan", "rowspan", "wordCellMargins"];

/** Whatever else a node carries belongs to the editor that made it. */
const attributesOf: Record<NodeType, readonly string[]> = {
  doc: [],
  paragraph: paragraphAttributes,
  heading: ["level", ...paragraphAttributes],
  codeBlock: paragraphAttributes,
  text: [],
  hardBreak: [],
  bulletList: [],
  orderedList: ["start"],
  listItem: [],
  blockquote: [],
  horizontalRule: [],
  pageBreak: [],
  table: [
    "wordTableGrid",
    "wordTableWidth",
    "wordTableBorderMode",
    "wordTableAutoFit",
    "wordTableMargins",
  ],
  tableRow: [],
  tableCell: cellAttributes,
  tableHeader: cellAttributes,
  image: ["src", "alt", "width", "height", "textAlign"],
  endnote: ["text"],
  footnote: ["text"],
  citation: ["key", "author", "year", "title", "publisher"],
  tableOfContents: ["levels"],
  bibliography: [],
};

const markAttributes: Record<Mark["type"], readonly string[]> = {
  bold: [],
  italic: [],
  underline: [],
  strike: [],
  superscript: [],
  subscript: [],
  code: [],
  textStyle: ["color", "backgroundColor", "colorAutomatic", "fontFamily", "fontSize", "ligatures"],
  link: ["href"],
  insertion: ["id", "author", "date"],
  deletion: ["id", "author", "date"],
  comment: ["id"],
};

/** Values that mean the same as an absent attribute, besides null. */
const sameAsAbsent = new Map<string, readonly unknown[]>([
  ["textAlign", ["", "left"]],
  ["keepNext", [false]],
  ["keepLines", [false]],
  ["pageBreakBefore", [false]],
  ["start", [1]],
  ["colspan", [1]],
  ["rowspan", [1]],
  ["wordCellMargins", [{}]],
  ["wordTableMargins", [{}]],
  ["wordTableWidth", [{ kind: "percent", value: 100 }]],
  ["wordTableBorderMode", ["single-auto"]],
  ["wordTableAutoFit", [true]],
  ["alt", [""]],
  ["color", [""]],
  ["backgroundColor", [""]],
  ["colorAutomatic", [false]],
  ["fontFamily", [""]],
  ["fontSize", [""]],
]);

type Attributes = Record<string, unknown>;

function canonicalAttributes(
  attrs: object | null | undefined,
  names: readonly string[],
): Attributes | undefined {
  if (!attrs || names.length === 0) return undefined;
  const given = names.includes("lineHeight") ? withOneLineSpacing(attrs) : (attrs as Attributes);
  let result: Attributes | undefined;
  for (const name of names) {
    const value = given[name];
    if (value == null) continue;
    if (sameAsAbsent.get(name)?.some((absent) => sameValue(absent, value))) continue;
    result ??= {};
    result[name] = value;
  }
  return result;
}

/** A rule and a number of lines can say the same; absent is the default number. */
function withOneLineSpacing(attrs: ParagraphAttributes): Attributes {
  const { lineRule, lineHeight, lineSpacing, ...rest } = attrs;
  const { rule, multiple, points } = paragraphLineSpacing({ lineRule, lineHeight, lineSpacing });
  if (isInPoints(rule)) return { ...rest, lineRule: rule, lineSpacing: points };
  return multiple === paragraphLineSpacing().multiple ? rest : { ...rest, lineHeight: multiple };
}

// ── Layout and review ────────────────────────────────────────────────────────

function canonicalLayout(layout: DocumentLayout | undefined): DocumentLayout {
  const { columns, columnGap, columnSeparator, ...rest } = documentLayout(layout);
  const result: DocumentLayout = rest;
  if (columns !== undefined && columns !== 1) result.columns = columns;
  if (columnGap !== undefined && columnGap !== 0.25) result.columnGap = columnGap;
  if (columnSeparator) result.columnSeparator = true;
  return result;
}

function canonicalReview(review: DocumentReview | undefined): DocumentReview {
  const { commentFormatting, comments, ...settings } = reviewDefaults(review);
  const formatting = canonicalMarks(commentFormatting) as CommentTextMark[];
  return {
    ...settings,
    comments: comments.map(({ body, ...comment }) =>
      body ? { ...comment, body: canonicalNode(body) } : comment,
    ),
    ...(formatting.length > 0 ? { commentFormatting: formatting } : {}),
  };
}
