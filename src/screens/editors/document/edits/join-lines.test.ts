// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { documentOf, heading, item, paragraph } from "../../../../documents/testing/documents";
import { checkEdit, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const list: BlockNode = { type: "bulletList", content: [item(paragraph("b"))] };

test.each<[selected: string, blocks: BlockNode[], selection: [number, number], after: string]>([
  ["a line with its end", [paragraph("a"), heading(1, "b")], [1, 4], 'heading("b")'],
  ["a line above a list", [paragraph("a"), list], [1, 6], 'bulletList(listItem(paragraph("b")))'],
  ["all text of two lines", [paragraph("a"), list], [1, 7], "paragraph"],
  ["the ends of two lines", [paragraph("ab"), heading(1, "cd")], [2, 6], 'paragraph("ad")'],
])("%s gives way in the same manner to Delete and to a letter", async (_, blocks, place, after) => {
  const opened = openEditor(documentOf(...blocks, paragraph("z")));
  const { editor } = opened;
  const [from, to] = place;
  const select = () => editor.commands.setTextSelection({ from, to });
  select();
  await checkEdit(opened, () => editor.commands.deleteSelection());
  expect(`${editor.state.doc.firstChild}`).toBe(after);
  type(editor, "x");
  const typed = `${editor.state.doc}`;
  while (editor.commands.undo());
  select();
  type(editor, "x");
  expect(`${editor.state.doc}`).toBe(typed);
});
