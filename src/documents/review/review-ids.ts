// Ids of comments and tracked changes. Both share one range, and a new one
// differs from every id in use, so that no two annotations are ever mixed up.

import type { DocumentComment } from "../model/review-state";
import type { RichDocumentNode } from "../model/rich-document";

export const largestReviewId = 2_147_483_647;
const draws = 100;

export function isReviewId(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= largestReviewId;
}

export function nextReviewId(
  doc: RichDocumentNode,
  comments: readonly DocumentComment[] = [],
  random: () => number = randomId,
): number {
  const used = new Set(comments.map(({ id }) => id));
  collectIds(doc, used);
  return freeReviewId(used, random);
}

/** For callers that keep the ids in use. */
export function freeReviewId(used: ReadonlySet<number>, random: () => number = randomId): number {
  for (let draw = 0; draw < draws; draw += 1) {
    const id = random();
    if (isReviewId(id) && !used.has(id)) return id;
  }
  throw new Error("Could not allocate a document annotation. Try again.");
}

function randomId(): number {
  return 1 + Math.floor(Math.random() * (largestReviewId - 1));
}

function collectIds(node: RichDocumentNode, used: Set<number>): void {
  for (const mark of node.marks ?? [])
    if (mark.type === "comment" || mark.type === "insertion" || mark.type === "deletion")
      used.add(mark.attrs.id);
  for (const child of node.content ?? []) collectIds(child, used);
}
