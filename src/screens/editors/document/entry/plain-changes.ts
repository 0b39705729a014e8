// Tracked changes where there is no place for them: in plain text, in comments, and in text
// that is itself recorded as new. Words that somebody deleted must not come back there.

import { Fragment, type Mark, type Node } from "@tiptap/pm/model";
import { revisionTypes } from "../../../../documents/review/tracked-changes";
import { hasDeletion } from "../tracking/tracked-steps";

/** As if all were accepted. Who copies nothing but deleted words wants these. */
export function acceptedContent(content: Fragment): Fragment {
  const accepted = mapNodes(content, (node) => (hasDeletion(node.marks) ? undefined : node));
  let hasContent = false;
  accepted.descendants(({ isLeaf }) => !(hasContent ||= isLeaf));
  return withoutChanges(hasContent ? accepted : content);
}

/** All of the text, as ordinary text. */
export function withoutChanges(content: Fragment): Fragment {
  const isOther = ({ type }: Mark) => !revisionTypes.has(type.name);
  return mapNodes(content, (node) => node.mark(node.marks.filter(isOther)));
}

/** What a change gives nothing for is left out with all that it holds. */
export function mapNodes(content: Fragment, change: (node: Node) => Node | undefined): Fragment {
  return Fragment.from(
    content.content.flatMap((before) => {
      const node = change(before);
      return node?.isLeaf ? node : (node?.copy(mapNodes(node.content, change)) ?? []);
    }),
  );
}
