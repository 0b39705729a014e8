// Documents as the editor hands them back after every key press: new records with every
// attribute filled in, marks in another order, and equal runs joined.

import { sameValue } from "../../core/model/same-value";
import { canonicalNode } from "../model/canonical";
import type { InlineNode, RichDocument, RichDocumentNode, TextNode } from "../model/rich-document";

/** With words replaced in all texts. */
export function editorCopy(model: RichDocument, words: Record<string, string> = {}): RichDocument {
  const doc = copyOf(model.doc, words);
  return { ...structuredClone({ ...model, doc: undefined }), doc } as RichDocument;
}

function copyOf(node: RichDocumentNode, words: Record<string, string>): RichDocumentNode {
  if (node.type === "text") {
    const text = Object.entries(words).reduce(
      (all, [old, word]) => all.replace(old, word),
      node.text,
    );
    return { ...node, text, ...(node.marks ? { marks: [...node.marks].reverse() } : {}) };
  }
  const isText = ["paragraph", "heading", "codeBlock"].includes(node.type);
  const filled = isText ? { textAlign: null, lineHeight: null, keepNext: null } : {};
  const content = joined((node.content ?? []) as InlineNode[]).map((child) => copyOf(child, words));
  return {
    ...node,
    attrs: { ...filled, ...node.attrs },
    ...(content.length > 0 ? { content } : {}),
  } as RichDocumentNode;
}

function joined(nodes: readonly InlineNode[]): InlineNode[] {
  const result: InlineNode[] = [];
  for (const node of nodes) {
    const last = result.at(-1);
    if (node.type === "text" && last?.type === "text" && isAlike(last, node))
      result[result.length - 1] = { ...last, text: last.text + node.text };
    else result.push(node);
  }
  return result;
}

function isAlike(one: TextNode, other: TextNode): boolean {
  return sameValue(canonicalNode(one).marks, canonicalNode(other).marks);
}
