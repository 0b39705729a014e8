import type { Editor } from "@tiptap/core";
import { revisionTypes } from "../../../../documents/review/tracked-changes";
import { documentSummary } from "../model/document-summary";
import { untracked } from "../model/review";
import { editText, type TextEdit } from "./text-edits";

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
  const edits = documentSummary(state.doc).places.flatMap(({ pos, node }): TextEdit[] => {
    const change = node.marks.find(
      ({ type, attrs }) => revisionTypes.has(type.name) && (id === undefined || attrs.id === id),
    );
    if (!change) return [];
    const kept = change.type.name === removed ? [] : [node.mark(change.removeFromSet(node.marks))];
    return [{ from: pos, to: pos + node.nodeSize, content: kept }];
  });
  if (edits.length === 0) return false;
  const tr = untracked(state.tr);
  editText(tr, edits);
  view.dispatch(tr);
  return true;
}
