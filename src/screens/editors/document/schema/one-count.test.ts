// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { documentOf, item, paragraph } from "../../../../documents/testing/documents";
import { checkEdit } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const list = (start: number, first: string, ...others: string[]): BlockNode => ({
  type: "orderedList",
  ...(start > 1 && { attrs: { start } }),
  content: [item(paragraph(first)), ...others.map((words) => item(paragraph(words)))],
});
const [three, note] = [list(1, "a", "b", "c"), paragraph("n")];

test.each<[what: string, before: BlockNode[], at: number, keys: string[], after: BlockNode[]]>([
  ["goes on", [three], 8, ["Backspace"], [list(1, "a"), paragraph("b"), list(2, "c")]],
  ["is one again", [three], 8, ["Backspace", "Backspace"], [list(1, "ab", "c")]],
  [
    "follows",
    [list(1, "ab"), note, list(2, "c")],
    4,
    ["Enter"],
    [list(1, "a", "b"), note, list(3, "c")],
  ],
  ["stays itself", [three, paragraph(""), list(1, "d")], 18, ["Backspace"], [three, list(1, "d")]],
])("a numbered list %s", async (_, before, at, keys, after) => {
  const opened = openEditor(documentOf(...before));
  const { view, commands } = opened.editor;
  commands.setTextSelection(at);
  const { doc } = await checkEdit(opened, () => {
    for (const key of keys)
      view.dom.dispatchEvent(
        new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }),
      );
  });
  expect(doc.content).toEqual(after);
});

test("a numbered list begins with the number that is chosen for it", () => {
  const { editor } = openEditor(documentOf(list(1, "a"), note, list(2, "b"), note, list(3, "c")));
  const starts = () => editor.state.doc.children.flatMap(({ attrs }) => attrs.start ?? []);
  editor.view.dispatch(editor.state.tr.setNodeAttribute(10, "start", 7));
  expect(starts()).toEqual([1, 7, 8]);
});
