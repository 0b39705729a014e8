// In Word files paragraphs without text have a look, too: it decides how high they are, and
// what is typed there begins with it.

import { Extension } from "@tiptap/core";
import { closeHistory } from "@tiptap/pm/history";
import { Mark, type Attrs, type Node } from "@tiptap/pm/model";
import { Plugin, type EditorState, type Transaction } from "@tiptap/pm/state";
import type { Mark as MarkRecord } from "../../../../documents/model/rich-document";
import { toMarkRecords } from "../model/records";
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

/** A line without text keeps the font that is chosen there, also while the cursor is elsewhere. */
function beginWithLook(
  changes: readonly Transaction[],
  _before: EditorState,
  { selection, storedMarks, tr }: EditorState,
): Transaction | undefined {
  const { empty, $from } = selection;
  if (!empty || !hasLook($from.parent)) return undefined;
  const look = lookOf($from.parent);
  if (Mark.sameSet(storedMarks ?? Mark.none, look)) return undefined;
  if (!storedMarks) return tr.setStoredMarks(look);
  // Undo takes back the choice of a font, and not what was typed before it.
  if (!changes.some(({ docChanged }) => docChanged)) closeHistory(tr);
  return untracked(tr)
    .setNodeAttribute($from.before(), "emptyLook", toLook(storedMarks))
    .setStoredMarks(storedMarks);
}

/** Whether it is a line without text. */
export function hasLook({ attrs, childCount }: Node): boolean {
  return childCount === 0 && "emptyLook" in attrs;
}

/** What is typed there begins with these. */
export function lookOf({ attrs, type }: Node): readonly Mark[] {
  const look = attrs.emptyLook as MarkRecord[] | null;
  return Mark.setFrom(look?.map((mark) => Mark.fromJSON(type.schema, mark)));
}

export function toLook(marks: readonly Mark[]): MarkRecord[] | null {
  return marks.length > 0 ? toMarkRecords(marks) : null;
}

/**
 * The attributes with which a line without text begins like the text of another: in its font, size
 * and colour, but without emphasis, links and comments.
 */
export function attributesLike({ attrs, firstChild }: Node): Attrs {
  const style = firstChild?.marks.filter(({ type }) => type.name === "textStyle");
  const emptyLook = style ? toLook(style) : attrs.emptyLook;
  return { ...attrs, pageBreakBefore: null, emptyLook };
}

/** The font of a paragraph without text. */
export function emptyStyle(block: Node): string {
  const look = hasLook(block) ? lookOf(block) : Mark.none;
  const style = look.find(({ type }) => type.name === "textStyle");
  if (!style) return "";
  const { fontFamily, fontSize } = style.attrs;
  return textStyleHtml({ fontFamily, fontSize }).style;
}
