// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { checkEdit } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const item = (text: string) => ({ type: "listItem" as const, content: [paragraph(text)] });
const list = { type: "bulletList", content: [item("one"), item("two")] } as BlockNode;

test.each([
  ["writes a tab in a paragraph", paragraph("one"), "end", 'paragraph("one\\t")'],
  [
    "indents an item of a list",
    list,
    "end",
    'bulletList(listItem(paragraph("one"), bulletList(listItem(paragraph("two")))))',
  ],
  [
    "takes nothing away when a whole list is selected",
    list,
    "all",
    'bulletList(listItem(paragraph("one")), listItem(paragraph("two")))',
  ],
])("the Tab key %s", async (_, block, selected, after) => {
  const opened = openEditor(documentOf(block));
  const { editor } = opened;
  const to = editor.state.doc.content.size - 1;
  editor.commands.setTextSelection({ from: selected === "all" ? 1 : to, to });
  await checkEdit(opened, () => {
    const press = new KeyboardEvent("keydown", { key: "Tab", bubbles: true, cancelable: true });
    editor.view.dom.dispatchEvent(press);
    expect(press.defaultPrevented).toBe(true);
  });
  expect(String(editor.state.doc.firstChild)).toBe(after);
});
