// In Word files paragraphs without text have a look, too: it decides how high they are, and
// what is typed there begins with it.

import { Extension } from "@tiptap/core";
import { Mark, type Node } from "@tiptap/pm/model";
import { Plugin, type EditorState, type Transaction } from "@tiptap/pm/state";
import type { Mark as MarkRecord } from "../../../../documents/model/rich-document";
import { untracked } from "../model/review";
import { hidden } from "./hidden-attribute";
import { textStyleHtml } from "./text-style";

export const EmptyLook = Extension.create({
  name: "emptyLook",
  addGlobalAttributes: () => [
    {
      types: ["paragraph", "heading"],
      attributes: { emptyLook: { ...hidden(), keepOnSplit: false } },
    },
  ],
  addProseMirrorPlugins: () => [new Plugin({ appendTransaction: beginWithLook })],
});

function beginWithLook(
  changes: readonly Transaction[],
  before: EditorState,
  now: EditorState,
): Transaction | undefined {
  const { schema, selection, storedMarks, tr } = now;
  if (before.storedMarks && !storedMarks && staysInEmptyLine(changes, before, now))
    return tr.setStoredMarks(before.storedMarks);
  const { empty, $from } = selection;
  const { attrs, childCount } = $from.parent;
  if (!empty || childCount > 0 || !("emptyLook" in attrs)) return undefined;
  const look = lookOf($from.parent);
  if (look && !storedMarks && !before.selection.eq(selection))
    return tr.setStoredMarks(look.map((mark) => Mark.fromJSON(schema, mark)));
  if (look || !storedMarks?.length || !changes.some(({ docChanged }) => docChanged))
    return undefined;
  // A new line keeps its font also while the cursor is elsewhere.
  const marks = storedMarks.map((mark) => mark.toJSON() as MarkRecord);
  return untracked(tr)
    .setNodeAttribute($from.before(), "emptyLook", marks)
    .setStoredMarks(storedMarks);
}

/** As where an item without text yet is moved into the list above it. */
function staysInEmptyLine(
  changes: readonly Transaction[],
  { selection: before }: EditorState,
  { selection: now }: EditorState,
): boolean {
  const place = changes.reduce((at, { mapping }) => mapping.map(at), before.from);
  return (
    changes.some(({ docChanged }) => docChanged) &&
    now.empty &&
    now.from === place &&
    now.$from.parent.childCount === 0 &&
    now.$from.parent.type === before.$from.parent.type
  );
}

function lookOf({ attrs, childCount }: Node): MarkRecord[] | undefined {
  return childCount === 0 ? ((attrs.emptyLook as MarkRecord[] | null) ?? undefined) : undefined;
}

/** The font of a paragraph without text. */
export function emptyStyle(block: Node): string {
  const style = lookOf(block)?.find((mark) => mark.type === "textStyle");
  if (!style) return "";
  const { fontFamily, fontSize } = style.attrs ?? {};
  return textStyleHtml({ fontFamily, fontSize }).style;
}
