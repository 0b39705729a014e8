// Gives the editor's nodes as records of the document model. Nodes never change in
// place, so each keeps its record: a key press costs the records along its path, and
// whatever else is kept with a record (that it is valid, its size) stays known.

import type { Mark, Node } from "@tiptap/pm/model";
import { longestText } from "../../../../documents/model/node-rules";
import type {
  Mark as MarkRecord,
  RichDocumentNode,
  TextNode,
} from "../../../../documents/model/rich-document";

const records = new WeakMap<Node, RichDocumentNode>();

/** For the record that a node was made from. It must say the same in every respect. */
export function keepRecord(node: Node, record: RichDocumentNode): void {
  records.set(node, record);
}

export function recordKept(node: Node): RichDocumentNode | undefined {
  return records.get(node);
}

export function toRecord(node: Node): RichDocumentNode {
  const known = records.get(node);
  if (known) return known;
  const record = { type: node.type.name } as Record<string, unknown>;
  const attrs = node.type === node.type.schema.topNodeType ? undefined : setAttributes(node);
  const { emptyLook, ...others } = attrs ?? {};
  if (Object.keys(others).length > 0) record.attrs = others;
  if (emptyLook && node.childCount === 0) record.marks = emptyLook;
  if (node.isText) record.text = node.text;
  if (node.childCount > 0) record.content = contentOf(node);
  if (node.marks.length > 0) record.marks = toMarkRecords(node.marks);
  records.set(node, record as RichDocumentNode);
  return record as RichDocumentNode;
}

function contentOf(node: Node): RichDocumentNode[] {
  const content: RichDocumentNode[] = [];
  node.forEach((child) => {
    if (child.isText) addText(content, child);
    else content.push(toRecord(child));
  });
  return content;
}

/** The editor joins equal runs, which together may be longer than a run can be. */
function addText(content: RichDocumentNode[], { text = "", marks }: Node): void {
  for (let start = 0; start < text.length;) {
    let end = Math.min(start + longestText, text.length);
    if (end < text.length && isHighSurrogate(text.charCodeAt(end - 1))) end -= 1;
    const run: TextNode = { type: "text", text: text.slice(start, end) };
    if (marks.length > 0) run.marks = toMarkRecords(marks);
    content.push(run);
    start = end;
  }
}

function isHighSurrogate(code: number): boolean {
  return code >= 0xd800 && code < 0xdc00;
}

// ── Marks and attributes ─────────────────────────────────────────────────────

const markRecords = new WeakMap<Mark, MarkRecord>();

export function toMarkRecords(marks: readonly Mark[]): MarkRecord[] {
  return marks.map((mark) => {
    const known = markRecords.get(mark);
    if (known) return known;
    const attrs = setAttributes(mark);
    const record = { type: mark.type.name, ...(attrs ? { attrs } : {}) } as MarkRecord;
    markRecords.set(mark, record);
    return record;
  });
}

/** A document is not complete without these, whatever their value. */
const needed = new Set(["level", "levels", "text", "key", "author", "year", "title", "publisher"]);

/** Absent means the default. Written out, defaults would nearly double a document. */
function setAttributes({ attrs, type }: Node | Mark): Record<string, unknown> | undefined {
  const defaults = type.spec.attrs as Record<string, { default?: unknown }> | undefined;
  let set: Record<string, unknown> | undefined;
  for (const name in attrs) {
    const value = attrs[name];
    if (value == null || (value === defaults?.[name].default && !needed.has(name))) continue;
    set ??= {};
    set[name] = value;
  }
  return set;
}
