// Enter where the toolkit's own would fail, or go on in the wrong look.

import { Extension, type Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { AllSelection, TextSelection, type Selection } from "@tiptap/pm/state";
import { attributesLike } from "../schema/empty-look";

export const EnterKey = Extension.create({
  name: "enterKey",
  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) =>
      splitAfterDeleting(editor) || leaveSubList(editor) || beginTextBelowHeading(editor),
  }),
});

/**
 * Over text of several blocks the toolkit deletes and splits at once, and fails where
 * something else than the first block is left at its place. It does nothing where all is selected.
 */
function splitAfterDeleting(editor: Editor): boolean {
  const { selection } = editor.state;
  const isText = selection instanceof TextSelection && !selection.$from.sameParent(selection.$to);
  if (!isText && !(selection instanceof AllSelection)) return false;
  return editor
    .chain()
    .deleteSelection()
    .first(({ commands, tr }) => [
      () => isInEmptyItem(tr.selection) && !!tr.split(tr.selection.from, 2), // and raises none
      () => commands.splitListItem("listItem"),
      () => commands.splitBlock(),
    ])
    .run();
}

const isInEmptyItem = ({ $from }: Selection) =>
  $from.parent.childCount === 0 && $from.node(-1)?.type.name === "listItem";

/**
 * An empty item goes up a level. The toolkit does so with the last one; where others follow, it
 * would leave a text without a bullet.
 */
function leaveSubList({ state, commands }: Editor): boolean {
  const { $from: cursor } = state.selection;
  const isEmptyItem = cursor.parent.content.size === 0 && cursor.node(-1)?.childCount === 1;
  const isInItem = cursor.node(-3)?.type.name === "listItem";
  return isEmptyItem && isInItem && commands.liftListItem("listItem");
}

/**
 * In Word files headings have their look in their text, and the paragraph below would keep it.
 * It begins like the other text in place of that.
 */
function beginTextBelowHeading(editor: Editor): boolean {
  const { doc, selection } = editor.state;
  const { $from: cursor } = selection;
  const heading = cursor.parent;
  const isAtEnd = selection.empty && cursor.parentOffset === heading.content.size;
  if (heading.type.name !== "heading" || cursor.depth !== 1 || !isAtEnd || !hasStyle(heading))
    return false;
  const example = textBeside(doc, cursor.index(0));
  return editor
    .chain()
    .splitBlock({ keepMarks: false })
    .command(({ tr }) => {
      const line = tr.selection.$from.before();
      if (example) tr.setNodeMarkup(line, undefined, attributesLike(example));
      return true;
    })
    .run();
}

const hasStyle = ({ firstChild }: Node) =>
  !!firstChild?.marks.some(({ type }) => type.name === "textStyle");

/** The next paragraph with text, or else the last one before. */
function textBeside({ children }: Node, index: number): Node | undefined {
  const isText = (block: Node) => block.type.name === "paragraph" && hasStyle(block);
  return children.slice(index).find(isText) ?? children.slice(0, index).findLast(isText);
}
