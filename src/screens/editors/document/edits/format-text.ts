// Formats the selected text. It is one step, however many paragraphs there are: the toolkit's
// own commands take a step for each, and go through the whole document for every one of them.

import { commands, Extension, getMarkType, type RawCommands } from "@tiptap/core";
import { Mark } from "@tiptap/pm/model";
import type { Selection, Transaction } from "@tiptap/pm/state";
import { hasLook, lookOf, toLook } from "../schema/empty-look";
import { editText, type TextEdit } from "../tracking/text-edits";

/** In place of the toolkit's commands, which all others call, such as `toggleBold`. */
export const FormatText = Extension.create({
  name: "formatText",
  addCommands: () => ({ setMark, unsetMark }),
});

/** What the text has of this mark stays, but for the attributes that are given. */
const setMark: RawCommands["setMark"] = (name, attributes) => (props) => {
  const { tr, dispatch, editor } = props;
  if (tr.selection.empty || !dispatch) return commands.setMark(name, attributes)(props);
  const type = getMarkType(name, editor.schema);
  formatText(tr, tr.selection, (marks) =>
    type.create({ ...type.isInSet(marks)?.attrs, ...attributes }).addToSet(marks),
  );
  return true;
};

const unsetMark: RawCommands["unsetMark"] = (name, options) => (props) => {
  const { tr, dispatch, editor } = props;
  if (tr.selection.empty || !dispatch) return commands.unsetMark(name, options)(props);
  const type = getMarkType(name, editor.schema);
  formatText(tr, tr.selection, (marks) => type.removeFromSet(marks));
  tr.removeStoredMark(type);
  return true;
};

/** Gives each piece of the selected text its new marks, and each line without any its new font. */
export function formatText(
  tr: Transaction,
  { ranges }: Selection,
  change: (marks: readonly Mark[]) => readonly Mark[],
): void {
  const edits: TextEdit[] = [];
  // Of selected cells, the last one comes first.
  for (const { $from, $to } of ranges.toSorted((a, b) => a.$from.pos - b.$from.pos))
    tr.doc.nodesBetween($from.pos, $to.pos, (node, pos, parent) => {
      if (hasLook(node)) {
        const before = lookOf(node);
        // Links and comments need text.
        const look = change(before).filter(({ type }) => type.spec.inclusive !== false);
        if (Mark.sameSet(look, before)) return;
        const line = node.type.create({ ...node.attrs, emptyLook: toLook(look) });
        edits.push({ from: pos, to: pos + node.nodeSize, content: [line] });
      }
      if (!node.isInline) return;
      const marks = parent!.type.allowedMarks(change(node.marks));
      if (Mark.sameSet(marks, node.marks)) return;
      const from = Math.max(pos, $from.pos);
      const to = Math.min(pos + node.nodeSize, $to.pos);
      const piece = node.isText ? node.cut(from - pos, to - pos) : node;
      edits.push({ from, to, content: [piece.mark(marks)] });
    });
  editText(tr, edits);
}
