import type { Editor } from "@tiptap/core";
import { revisionTypes } from "../../../../documents/review/tracked-changes";
import { documentSummary } from "../model/document-summary";
import { untracked } from "../review-settings";

/**
 * Accepts or rejects the changes with one id, or all of them, in one edit. Tells whether
 * there were any.
 */
export function resolveTrackedChanges(
  { state, view }: Editor,
  decision: "accept" | "reject",
  id?: number,
): boolean {
  const removed = decision === "accept" ? "deletion" : "insertion";
  const tr = untracked(state.tr);
  // From the last to the first, so that the positions ahead still hold.
  for (const { pos, node } of documentSummary(state.doc).places.toReversed()) {
    const change = node.marks.find(
      ({ type, attrs }) => revisionTypes.has(type.name) && (id === undefined || attrs.id === id),
    );
    if (!change) continue;
    const end = pos + node.nodeSize;
    if (change.type.name === removed) tr.delete(pos, end);
    else tr.removeMark(pos, end, change.type);
  }
  if (tr.docChanged) view.dispatch(tr);
  return tr.docChanged;
}
