// Reads the document back from the editor. What did not change keeps its records.

import type { Node } from "@tiptap/pm/model";
import type { DocumentLayout } from "../../../../documents/model/layout";
import type { DocNode, RichDocument } from "../../../../documents/model/rich-document";
import type { DocumentReview, FullReview } from "../../../../documents/model/review-state";
import { reviewDefaults } from "../../../../documents/review/defaults";
import { toRecord } from "./records";

/** Whatever the editor doesn't know comes from the previous model. */
export function toModel(previous: RichDocument, doc: Node): RichDocument {
  return {
    ...previous,
    doc: toRecord(doc) as DocNode,
    layout: (doc.attrs.pageLayout as DocumentLayout | null) ?? previous.layout,
    review: reviewOf(doc),
  };
}

const reviews = new WeakMap<DocumentReview, FullReview>();
const noReview = {};

/** The review settings and comments, the same record as long as they are the same. */
export function reviewOf(doc: Node): FullReview {
  const review = (doc.attrs.review as DocumentReview | null) ?? noReview;
  const known = reviews.get(review);
  if (known) return known;
  const full = reviewDefaults(review);
  reviews.set(review, full);
  reviews.set(full, full);
  return full;
}
