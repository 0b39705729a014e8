// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { undoDepth } from "@tiptap/pm/history";
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  item,
  paragraph,
  row,
  styled,
} from "../../../../documents/testing/documents";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const table = (...content: Parameters<typeof row>): BlockNode => ({
  type: "table",
  content: [row(...content)],
});
const spaced = styled({ spaceAfter: 20 });

function press({ view }: Editor, ctrlKey = false) {
  const options = { key: "Delete", ctrlKey, bubbles: true, cancelable: true };
  view.dom.dispatchEvent(new KeyboardEvent("keydown", options));
}

test.each<[place: string, block: BlockNode, at: number]>([
  ["a cell", table(cell(""), cell("b")), 4],
  ["a cell with settings", table({ type: "tableCell", content: [spaced] }, cell("b")), 4],
  ["a quotation", { type: "blockquote", content: [spaced] }, 2],
  ["the last item", { type: "bulletList", content: [item(paragraph("a")), item(paragraph())] }, 8],
  ["the last line", { type: "blockquote", content: [paragraph("a"), paragraph()] }, 5],
])("Delete changes nothing in the empty text of %s", (_, block, at) => {
  const { editor, model } = openEditor(documentOf(block));
  editor.commands.setTextSelection(at);
  const before = model();
  press(editor);
  press(editor, true);
  expect(model()).toEqual(before);
  expect(undoDepth(editor.state)).toBe(0);
  expect(editor.state.selection.from).toBe(at);
});

test("Delete in an empty item draws the next one up", () => {
  const content = [item(paragraph()), item(paragraph("b"))];
  const { editor } = openEditor(documentOf({ type: "bulletList", content }));
  editor.commands.setTextSelection(3);
  press(editor);
  expect(`${editor.state.doc.firstChild}`).toBe('bulletList(listItem(paragraph("b")))');
});

test("Delete at the end of a list joins the paragraph below to its last item", () => {
  const list: BlockNode = { type: "bulletList", content: [item(paragraph("a"))] };
  const { editor } = openEditor(documentOf(list, paragraph("b")));
  editor.commands.setTextSelection(4);
  press(editor);
  expect(`${editor.state.doc}`).toBe('doc(bulletList(listItem(paragraph("ab"))))');
});
