// Makes the editor's tree of a document. Every valid document opens whole: runs
// without text go, and containers where nothing could be typed get an empty paragraph.

import { Fragment, Mark, type Node, type NodeType, type Schema } from "@tiptap/pm/model";
import { documentLayout } from "../../../../documents/model/layout";
import type {
  Mark as MarkRecord,
  RichDocument,
  RichDocumentNode,
  TextNode,
} from "../../../../documents/model/rich-document";
import { reviewDefaults } from "../../../../documents/review/defaults";
import { keepRecord, recordKept } from "./records";

/** Throws where the tree breaks a rule of the schema, which no valid document does. */
export function toEditor({ doc, layout, review }: RichDocument, schema: Schema): Node {
  const attrs = { pageLayout: documentLayout(layout), review: reviewDefaults(review) };
  return toNode({ ...doc, attrs }, schema);
}

function toNode(record: RichDocumentNode, schema: Schema): Node {
  const type = schema.nodes[record.type];
  const content: Node[] = [];
  let isSame = hasOwnForm(record);
  for (const child of record.content ?? []) {
    if (child.type === "text") {
      // Its comment would keep a hold in the record that the page doesn't show.
      if (child.text === "") isSame = false;
      else content.push(...toText(child, type));
    } else {
      const node = toNode(child, schema);
      isSame &&= recordKept(node) === child;
      content.push(node);
    }
  }
  const filled = content.length > 0 ? content : type.contentMatch.fillBefore(Fragment.empty, true);
  // Only paragraphs without text show marks of their own.
  const marks = type.isBlock ? undefined : toMarks(record.marks, schema);
  const hasLook = type.spec.attrs?.emptyLook && content.length === 0 && record.marks?.length;
  const attrs = hasLook ? { ...record.attrs, emptyLook: record.marks } : record.attrs;
  const node = type.createChecked(attrs, filled, marks);
  if (isSame) keepRecord(node, record);
  return node;
}

/**
 * Line ends become breaks, as the page shows them. In text they would be lost at the next
 * key there, and "Track changes" would refuse that key. Program text keeps its lines.
 */
function toText({ text, marks: records }: TextNode, { schema, spec }: NodeType): Node[] {
  const marks = toMarks(records, schema);
  if (!/[\r\n]/.test(text)) return [schema.text(text, marks)];
  const lines = text.replace(/\r\n?/g, "\n");
  return spec.code ? [schema.text(lines, marks)] : withBreaks(lines, marks, schema);
}

/** Text with a break for each line end. */
export function withBreaks(text: string, marks: readonly Mark[], schema: Schema): Node[] {
  return text
    .split("\n")
    .flatMap((line, i) => [
      ...(i > 0 ? [schema.nodes.hardBreak!.create(null, null, marks)] : []),
      ...(line ? [schema.text(line, marks)] : []),
    ]);
}

/** Whether the editor's own record of this node would do nothing but fill in defaults. */
function hasOwnForm({ type, attrs, marks }: RichDocumentNode): boolean {
  // Citations of one source are compared as text, so their fields need one order.
  if (type === "citation") return Object.keys(attrs).join() === "key,author,year,title,publisher";
  return type !== "doc" && (type === "hardBreak" || !marks?.length);
}

/** In the order of the schema. Of two marks that say the same, the later one wins. */
function toMarks(records: readonly MarkRecord[] | undefined, schema: Schema): readonly Mark[] {
  let marks = Mark.none;
  for (const { type, attrs } of records ?? []) {
    const markType = schema.marks[type];
    const before = type === "textStyle" ? markType.isInSet(marks) : undefined;
    const set = before ? { ...before.attrs, ...attrs } : attrs;
    marks = markType.create(set).addToSet(marks);
  }
  return marks;
}
