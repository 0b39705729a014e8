// Brings what a macro has made of a document into the editor: one edit, which Undo takes
// back. Only the blocks that it changed are replaced.

import type { Editor } from "@tiptap/core";
import { closeHistory } from "@tiptap/pm/history";
import { Fragment, Mark, Slice } from "@tiptap/pm/model";
import { TextSelection, type Transaction } from "@tiptap/pm/state";
import { ReplaceStep } from "@tiptap/pm/transform";
import type { MacroOutcome } from "../../../../core/model/macro";
import { sameValue } from "../../../../core/model/same-value";
import { sameNode } from "../../../../documents/model/canonical";
import { documentLayout } from "../../../../documents/model/layout";
import type { DocNode, RichDocument } from "../../../../documents/model/rich-document";
import { reviewDefaults } from "../../../../documents/review/defaults";
import { toRecord } from "../model/records";
import { reviewOf, setComments, untracked } from "../model/review";
import { toEditor } from "../model/to-editor";
import { wordToEditorRange } from "./macro-selection";

export function applyMacro(
  { state, view }: Editor,
  model: RichDocument,
  { changed, wordSelection }: MacroOutcome,
): void {
  const tr = untracked(closeHistory(state.tr));
  if (changed) takeContent(tr, model);
  const range = wordToEditorRange(toRecord(tr.doc) as DocNode, wordSelection);
  if (range) tr.setSelection(TextSelection.create(tr.doc, range.from, range.to));
  const { typingMarks } = (wordSelection ?? {}) as { typingMarks?: unknown };
  if (Array.isArray(typingMarks))
    tr.setStoredMarks(typingMarks.map((mark) => Mark.fromJSON(state.schema, mark)));
  view.dispatch(tr);
}

function takeContent(tr: Transaction, model: RichDocument): void {
  replaceBlocks(tr, model);
  const layout = documentLayout(model.layout);
  if (!sameValue(layout, tr.doc.attrs.pageLayout)) tr.setDocAttribute("pageLayout", layout);
  // Of the review, macros change nothing else.
  const { comments } = reviewDefaults(model.review);
  if (!sameValue(comments, reviewOf(tr.doc).comments)) setComments(tr, comments);
}

function replaceBlocks(tr: Transaction, model: RichDocument): void {
  const { doc } = tr;
  const blocks = model.doc.content ?? [];
  const isSame = (inEditor: number, inModel: number) =>
    sameNode(toRecord(doc.child(inEditor)), blocks[inModel]!);
  const most = Math.min(doc.childCount, blocks.length);
  let before = 0;
  while (before < most && isSame(before, before)) before += 1;
  let behind = 0;
  while (before + behind < most && isSame(doc.childCount - 1 - behind, blocks.length - 1 - behind))
    behind += 1;

  const changed = blocks.slice(before, blocks.length - behind);
  const replaced = doc.childCount - before - behind;
  if (changed.length === 0 && replaced === 0) return;
  // A document is never without a block.
  const isAll = before + behind === 0;
  const content =
    changed.length > 0 || isAll
      ? toEditor({ ...model, doc: { type: "doc", content: changed } }, doc.type.schema).content
      : Fragment.empty;
  const start = childStart(doc, before);
  const end = childStart(doc, before + replaced);
  tr.step(new ReplaceStep(start, end, new Slice(content, 0, 0)));
}

function childStart({ content }: { content: Fragment }, index: number): number {
  let start = 0;
  for (let at = 0; at < index; at++) start += content.child(at).nodeSize;
  return start;
}
