// Which edits "Track changes" can record: those that only exchange text within one
// paragraph. All others are refused before they apply, with one of these sentences.

import { AddMarkStep, AddNodeMarkStep, DocAttrStep, RemoveMarkStep } from "@tiptap/pm/transform";
import { RemoveNodeMarkStep, type ReplaceStep, type Step } from "@tiptap/pm/transform";
import type { Fragment, Mark, Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { replacements } from "./text-edits";

const structureSentence = "Turn off Track changes before changing document structure.";
const paragraphSentence =
  "Turn off Track changes before changing paragraph or table structure. Text changes remain recorded.";
const deletedSentence = "Use Accept or Reject to resolve deleted text before editing it.";

/** Formatting, page setup and review settings apply without a record. */
const unrecorded = [AddMarkStep, RemoveMarkStep, AddNodeMarkStep, RemoveNodeMarkStep, DocAttrStep];

/** Why an edit can't be recorded, or nothing when it can. */
export function trackingRefusal({ steps, docs }: Transaction): string | undefined {
  for (const [i, step] of steps.entries()) {
    const sentence = stepRefusal(step, docs[i]!);
    if (sentence) return sentence;
  }
  return undefined;
}

function stepRefusal(step: Step, before: Node): string | undefined {
  if (unrecorded.some((Kind) => step instanceof Kind)) return undefined;
  const pieces = replacements(step, before);
  if (!pieces) return structureSentence;
  for (const piece of pieces) {
    const sentence = replacementRefusal(piece, before);
    if (sentence) return sentence;
  }
  return undefined;
}

function replacementRefusal(step: ReplaceStep, before: Node): string | undefined {
  const { from, to, slice } = step;
  const $from = before.resolve(from);
  const { parent, parentOffset } = $from;
  const isWithinText =
    parent.isTextblock &&
    to <= $from.end() &&
    slice.openStart === 0 &&
    slice.openEnd === 0 &&
    slice.content.content.every((node) => node.isText);
  if (!isWithinText) return isNewForm(step, before) ? structureSentence : paragraphSentence;

  let touchesDeleted = hasDeletion($from.marks());
  let isOnlyText = true;
  parent.nodesBetween(parentOffset, parentOffset + to - from, (node) => {
    isOnlyText &&= node.isText;
    touchesDeleted ||= hasDeletion(node.marks);
  });
  if (!isOnlyText) return paragraphSentence;
  return touchesDeleted ? deletedSentence : undefined;
}

/** Whether the same text becomes headings, a list or the like. Settings are no form. */
function isNewForm({ from, to, slice: { content } }: ReplaceStep, before: Node): boolean {
  const text = content.textBetween(0, content.size);
  if (from === to || content.size === 0 || text !== before.textBetween(from, to)) return false;
  return blockNames(content) !== blockNames(before.slice(from, to).content);
}

function blockNames(content: Fragment): string {
  const names: string[] = [];
  content.descendants(({ isBlock, type }) => {
    if (isBlock) names.push(type.name);
    return isBlock;
  });
  return names.join();
}

export function hasDeletion(marks: readonly Mark[] = []): boolean {
  return marks.some(({ type }) => type.name === "deletion");
}
