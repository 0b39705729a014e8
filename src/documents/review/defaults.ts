// What a review is when a document says nothing of it, or only a part.

import type { DocumentReview, FullReview } from "../model/review-state";

/** Empty values count as absent. The fields are taken as they are, not checked. */
export function reviewDefaults(review?: DocumentReview | null): FullReview {
  const { enabled, author, display, comments, commentFormatting } = review ?? {};
  return {
    enabled: enabled === true,
    author: author || "User",
    display: display || "markup",
    comments: comments || [],
    ...(commentFormatting ? { commentFormatting } : {}),
  };
}
