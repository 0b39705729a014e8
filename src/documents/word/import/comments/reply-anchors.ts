// Word anchors each reply by itself, over the text of the comment that it answers.
// The model anchors a whole thread through its root.

import type { DocumentComment } from "../../../model/review-state";
import type { Mark, RichDocumentNode, TextNode } from "../../../model/rich-document";
import type { ImportIssues } from "../word-values";

/** Changes the tree in place: it is being built and nobody else has seen it. */
export function normalizeWordReplyAnchors(
  doc: RichDocumentNode,
  comments: readonly DocumentComment[],
  issues: ImportIssues,
): void {
  const replies = comments.filter(({ parentId }) => parentId !== undefined);
  if (replies.length === 0) return;

  const texts = [...textNodes(doc)];
  const places = new Map<number, number[]>(); // the texts that each comment covers
  texts.forEach(({ marks = [] }, place) => {
    for (const mark of marks) {
      if (mark.type !== "comment") continue;
      const covered = places.get(mark.attrs.id);
      if (covered) covered.push(place);
      else places.set(mark.attrs.id, [place]);
    }
  });
  for (const { id, parentId } of replies) {
    const own = places.get(id);
    if (own && own.join() !== (places.get(parentId!) ?? []).join())
      issues.add("independently anchored comment reply");
  }

  const replyIds = new Set(replies.map(({ id }) => id));
  const isReplyAnchor = (mark: Mark) => mark.type === "comment" && replyIds.has(mark.attrs.id);
  for (const node of texts) {
    if (!node.marks?.some(isReplyAnchor)) continue;
    const marks = node.marks.filter((mark) => !isReplyAnchor(mark));
    if (marks.length > 0) node.marks = marks;
    else delete node.marks;
  }
}

function* textNodes(node: RichDocumentNode): Generator<TextNode> {
  if (node.type === "text") yield node;
  for (const child of node.content ?? []) yield* textNodes(child);
}
