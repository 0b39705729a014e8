// Where the text of a document is commented. Word wants one range for each comment,
// from its first run of text to its last, and replies span the same text as the
// comment that they answer.

import type { DocumentComment } from "../../model/review-state";
import type { RichDocumentNode } from "../../model/rich-document";

type RunAnchors = { starts: number[]; ends: number[] }; // ids of comments

/** By the number of the run: text nodes in document order, from 0. */
export type CommentAnchors = ReadonlyMap<number, RunAnchors>;

export function commentAnchors(
  doc: RichDocumentNode,
  comments: readonly DocumentComment[],
): CommentAnchors {
  if (comments.length === 0) return new Map();
  const replies = repliesByRoot(comments);
  const place = new Map(comments.map(({ id }, index) => [id, index]));
  const spans = new Map<number, { first: number; last: number }>();
  const annotated = new Map<number, Set<number>>();
  let run = 0;

  function visit(node: RichDocumentNode) {
    if (node.type !== "text") {
      node.content?.forEach(visit);
      return;
    }
    const roots = (node.marks ?? []).flatMap((mark) =>
      mark.type === "comment" ? [mark.attrs.id] : [],
    );
    if (roots.length > 0) {
      const answers = roots.flatMap((id) => replies.get(id) ?? []);
      const ids = new Set([...roots, ...answers.sort((a, b) => place.get(a)! - place.get(b)!)]);
      annotated.set(run, ids);
      for (const id of ids) spans.set(id, { first: spans.get(id)?.first ?? run, last: run });
    }
    run += 1;
  }
  visit(doc);

  const anchors = new Map<number, RunAnchors>();
  for (const [run, ids] of annotated) {
    const starts = [...ids].filter((id) => spans.get(id)!.first === run);
    const ends = [...ids].filter((id) => spans.get(id)!.last === run);
    if (starts.length + ends.length > 0) anchors.set(run, { starts, ends });
  }
  return anchors;
}

function repliesByRoot(comments: readonly DocumentComment[]): Map<number, number[]> {
  const replies = new Map<number, number[]>();
  for (const { id, parentId } of comments) {
    if (parentId === undefined) continue;
    const known = replies.get(parentId);
    if (known) known.push(id);
    else replies.set(parentId, [id]);
  }
  return replies;
}
