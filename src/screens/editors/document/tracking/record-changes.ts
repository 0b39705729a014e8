// Writes the record of edits that have just applied: new text is marked as inserted,
// and removed text comes back, marked as deleted. What one author does at one place
// within five minutes is one change, and so are a deleted text and what replaces it.

import type { Mark, Node, ResolvedPos } from "@tiptap/pm/model";
import { TextSelection, type EditorState, type Transaction } from "@tiptap/pm/state";
import type { TrackedChangeMark } from "../../../../documents/model/rich-document";
import { freeReviewId } from "../../../../documents/review/review-ids";
import { revisionTypes } from "../../../../documents/review/tracked-changes";
import { documentSummary } from "../model/document-summary";
import { reviewOf, untracked } from "../model/review";
import type { TextChange } from "./text-changes";
import { editText, textBetween, type TextEdit } from "./text-edits";
import { hasDeletion } from "./tracked-steps";

type ChangeAttributes = TrackedChangeMark["attrs"];

const longestChange = 300_000; // ms from its first letter

type Manner = {
  composed: boolean; // by an input method
  forwards: boolean; // with the Delete key
};

export function recordChanges(
  state: EditorState,
  changes: readonly TextChange[],
  manner: Manner,
): Transaction {
  const tr = untracked(state.tr);
  const { insertion, deletion } = state.schema.marks;
  const nextAttributes = changeAttributes(state, manner);
  const edits = changes.flatMap((change): TextEdit[] => {
    const attrs = nextAttributes(change);
    const inserted = insertion!.create(attrs);
    const deleted = deletion!.create(attrs);
    const { from, to, removed } = change;
    const restored = removed
      .filter(({ marks }) => !marks.some(isChange))
      .map((node) => addMark(node, deleted));
    if (from === to && restored.length === 0) return [];
    if (from === to) return [{ from, to, content: restored, touches: besideCursor(manner) }];
    const added = textBetween(state.doc, from, to).map((node) => addMark(node, inserted));
    return [
      { from, to: from, content: restored },
      { from, to, content: added },
    ];
  });
  editText(tr, edits);
  placeCursor(tr, state, changes, manner);
  return tr.setStoredMarks(state.storedMarks);
}

/**
 * The undo history joins edits that touch. So what came back touches the side where the
 * cursor doesn't go, and the next press of the same key finds it beyond.
 */
function besideCursor({ composed, forwards }: Manner): TextEdit["touches"] {
  if (composed) return undefined;
  return forwards ? "before" : "after";
}

/** In place of the record that the text had. */
function addMark(node: Node, mark: Mark): Node {
  return node.mark(mark.addToSet(node.marks));
}

function isChange({ type }: Mark): boolean {
  return revisionTypes.has(type.name);
}

/** Those of the change that an edit goes on with, or of a new one. */
function changeAttributes(
  state: EditorState,
  { composed }: Manner,
): (change: TextChange) => ChangeAttributes {
  const { author } = reviewOf(state.doc);
  const now = new Date();
  let used: Set<number> | undefined;

  function isRecent({ type, attrs }: Mark, kind: string): boolean {
    return (
      type.name === kind &&
      attrs.author === author &&
      Math.abs(now.getTime() - Date.parse(attrs.date)) < longestChange
    );
  }

  return ({ from, to, removed }) => {
    const { nodeBefore, nodeAfter } = state.doc.resolve(from);
    const marks = [nodeBefore, nodeAfter, ...removed].flatMap((node) => node?.marks ?? []);
    // What composed text replaces was deleted before, and stands beside it.
    const beside = composed ? [nodeBefore, state.doc.resolve(to).nodeAfter] : [];
    const replaced = beside.flatMap((node) => node?.marks ?? []);
    const continued =
      marks.find((mark) => isRecent(mark, "insertion")) ??
      // A word deleted letter by letter is one change.
      (from === to ? marks : replaced).find((mark) => isRecent(mark, "deletion"));
    if (continued) return continued.attrs as ChangeAttributes;
    used ??= reviewIds(state.doc);
    const id = freeReviewId(used);
    used.add(id);
    return { id, author, date: now.toISOString() };
  };
}

/** Those of all comments and changes. */
export function reviewIds(doc: Node): Set<number> {
  const ids = new Set(reviewOf(doc).comments.map(({ id }) => id));
  for (const { node } of documentSummary(doc).places)
    for (const { type, attrs } of node.marks)
      if (type.name === "comment" || revisionTypes.has(type.name)) ids.add(attrs.id);
  return ids;
}

// ── The cursor ───────────────────────────────────────────────────────────────

/**
 * After text was removed at the cursor, it stands beyond what is struck out there, on
 * the side where the same key goes on.
 */
function placeCursor(
  tr: Transaction,
  { selection }: EditorState,
  changes: readonly TextChange[],
  { composed, forwards }: Manner,
): void {
  const { from: pos, empty } = selection;
  if (!empty || !changes.some(({ from, to }) => from === to && from === pos)) return;
  if (composed) {
    // A composition goes on exactly where it found the cursor.
    tr.setSelection(TextSelection.create(tr.doc, pos));
    return;
  }
  const ahead = ($pos: ResolvedPos) => (forwards ? $pos.nodeAfter : $pos.nodeBefore);
  let $cursor = tr.selection.$from;
  for (let next = ahead($cursor); next && hasDeletion(next.marks); next = ahead($cursor))
    $cursor = tr.doc.resolve($cursor.pos + (forwards ? next.nodeSize : -next.nodeSize));
  tr.setSelection(new TextSelection($cursor));
}
