// What a group of edits did to the text: where it differs now, and what stood there
// before. Text that came and went within the group leaves no trace.

import type { Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import type { ReplaceStep } from "@tiptap/pm/transform";
import { replacements, textBetween } from "./text-edits";

export type TextChange = {
  /** The new text, in the document after all edits. Empty where text was only removed. */
  from: number;
  to: number;
  removed: readonly Node[];
};

/**
 * The changes in document order, apart from each other. Edits that aren't recorded only
 * move them; the others exchange nothing but text within a paragraph.
 */
export function textChanges(
  edits: readonly Transaction[],
  isRecorded: (edit: Transaction) => boolean,
): TextChange[] {
  let changes: TextChange[] = [];
  for (const edit of edits) {
    if (isRecorded(edit))
      for (const [i, step] of edit.steps.entries()) {
        const before = edit.docs[i]!;
        for (const piece of replacements(step, before) ?? []) addChange(changes, piece, before);
      }
    else if (edit.docChanged)
      changes = changes.map(({ from, to, removed }) => ({
        from: edit.mapping.map(from, -1),
        to: edit.mapping.map(to, 1),
        removed,
      }));
  }
  return changes;
}

/** A change that touches earlier ones becomes one with them. */
function addChange(changes: TextChange[], { from, to, slice }: ReplaceStep, before: Node): void {
  const growth = slice.size - (to - from);
  const after = changes.findIndex((change) => change.to >= from);
  const start = after < 0 ? changes.length : after;
  let end = start;
  while (end < changes.length && changes[end]!.from <= to) end += 1;
  const touched = changes.slice(start, end);

  for (let i = end; i < changes.length; i += 1) {
    changes[i]!.from += growth;
    changes[i]!.to += growth;
  }
  changes.splice(start, end - start, {
    from: Math.min(from, touched[0]?.from ?? from),
    to: Math.max(to, touched.at(-1)?.to ?? to) + growth,
    removed: removedText(before, { from, to }, touched),
  });
}

/** Without what the touched changes had put there, and with what they had removed. */
function removedText(
  before: Node,
  { from, to }: { from: number; to: number },
  touched: readonly TextChange[],
): Node[] {
  const removed: Node[] = [];
  let position = from;
  for (const change of touched) {
    if (change.from > position) removed.push(...textBetween(before, position, change.from));
    removed.push(...change.removed);
    position = Math.max(position, change.to);
  }
  if (position < to) removed.push(...textBetween(before, position, to));
  return removed;
}
