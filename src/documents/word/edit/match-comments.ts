// Files number their comments anew. What a comment says, by whom and when, tells which of
// the document's it is.

import type { DocumentComment } from "../../model/review-state";
import type { RichDocument, RichDocumentNode } from "../../model/rich-document";

/** The document's ids by those of the file, or nothing where they have other comments. */
export function matchComments(
  file: RichDocument,
  document: RichDocument,
): ReadonlyMap<number, number> | undefined {
  const comments = document.review?.comments ?? [];
  const read = file.review?.comments ?? [];
  const left = new Map<string, number[]>();
  for (const comment of comments) {
    const key = keyOf(comment);
    left.set(key, [...(left.get(key) ?? []), comment.id]);
  }
  const ids = new Map<number, number>();
  for (const comment of read) {
    const id = left.get(keyOf(comment))?.shift();
    if (id === undefined) return undefined;
    ids.set(comment.id, id);
  }
  const parentOf = new Map(comments.map(({ id, parentId }) => [id, parentId]));
  const answersSame = read.every(
    ({ id, parentId }) => parentOf.get(ids.get(id)!) === ids.get(parentId ?? 0),
  );
  return read.length === comments.length && answersSame ? ids : undefined;
}

const keyOf = ({ author, date, text, resolved }: DocumentComment) =>
  JSON.stringify([author, date, text.replace(/\r\n?/g, "\n"), resolved]);

/** The tree with other ids in its marks. What has no comments is shared. */
export function withComments<Node extends RichDocumentNode>(
  node: Node,
  ids: ReadonlyMap<number, number>,
): Node {
  if (ids.size === 0) return node;
  if (node.type === "text") {
    if (!node.marks?.some(({ type }) => type === "comment")) return node;
    const marks = node.marks.map((mark) =>
      mark.type === "comment" ? { ...mark, attrs: { id: ids.get(mark.attrs.id)! } } : mark,
    );
    return { ...node, marks };
  }
  const before: readonly RichDocumentNode[] = node.content ?? [];
  const content = before.map((part) => withComments(part, ids));
  return content.every((part, at) => part === before[at]) ? node : { ...node, content };
}
