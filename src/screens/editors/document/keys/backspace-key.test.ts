// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { documentOf, item, paragraph } from "../../../../documents/testing/documents";
import { checkEdit } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor, type OpenEditor } from "../testing/open-editor";

const list = (first: string, ...others: string[]): BlockNode => ({
  type: "orderedList",
  content: [item(paragraph(first)), ...others.map((words) => item(paragraph(words)))],
});

function pressBackspace({ editor }: OpenEditor) {
  editor.view.dom.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Backspace", bubbles: true, cancelable: true }),
  );
}

test("Backspace twice before an item joins it to the line above, and leaves one list", async () => {
  const opened = openEditor(documentOf(list("a", "b", "c")));
  opened.editor.commands.setTextSelection(8); // before "b"
  const { doc } = await checkEdit(opened, () => {
    for (let i = 0; i < 2; i += 1) pressBackspace(opened);
  });
  expect(doc.content).toEqual([list("ab", "c")]);
  expect(opened.editor.state.selection.$from.parentOffset).toBe(1);
});

test("a list that begins with a number of its own stays one", async () => {
  const later = { ...list("c", "d"), attrs: { start: 7 } } as BlockNode;
  const opened = openEditor(documentOf(list("a", "b"), paragraph(""), later));
  opened.editor.commands.setTextSelection(13); // in the empty paragraph
  const { doc } = await checkEdit(opened, () => pressBackspace(opened));
  expect(doc.content).toEqual([list("a", "b"), later]);
});
