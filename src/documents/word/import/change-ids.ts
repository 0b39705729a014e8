// Gives each tracked change of a Word file an id of its own. Some programs repeat theirs,
// and whoever accepts one of these changes doesn't mean the others.

import { largestReviewId } from "../../review/review-ids";

export type ChangeIds = (wordId: string) => number;

export function changeIds(): ChangeIds {
  const taken = new Set<number>();
  let spare = largestReviewId;

  return (wordId) => {
    let id = Number(wordId) + 1;
    if (taken.has(id)) {
      while (taken.has(spare)) spare -= 1;
      id = spare;
    }
    taken.add(id);
    return id;
  };
}
