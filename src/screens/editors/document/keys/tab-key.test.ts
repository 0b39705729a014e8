// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { checkEdit } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor, type OpenEditor } from "../testing/open-editor";

const item = (text: string) => ({ type: "listItem" as const, content: [paragraph(text)] });
const list = { type: "bulletList", content: [item("one"), item("two")] } as BlockNode;

function pressTab({ editor }: OpenEditor, shiftKey = false) {
  const options = { key: "Tab", shiftKey, bubbles: true, cancelable: true };
  const press = new KeyboardEvent("keydown", options);
  editor.view.dom.dispatchEvent(press);
  expect(press.defaultPrevented).toBe(true);
}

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
  await checkEdit(opened, () => pressTab(opened));
  expect(String(editor.state.doc.firstChild)).toBe(after);
});

test("the Tab key writes a tab before the paragraph below a list", () => {
  const opened = openEditor(documentOf(list, paragraph("three")));
  const { editor } = opened;
  editor.commands.setTextSelection(editor.state.doc.content.size - "three".length - 1);
  pressTab(opened);
  expect(String(editor.state.doc.lastChild)).toBe('paragraph("\\tthree")');
});

test("Shift+Tab stays in the text", () => {
  const opened = openEditor(documentOf(paragraph("\tone"), list));
  const { editor, model } = opened;
  const before = model();
  for (const at of [2, 9]) {
    editor.commands.setTextSelection(at);
    pressTab(opened, true);
  }
  expect(model()).toEqual(before);
});

test.each(["bulletList", "orderedList"] as const)(
  "the Tab key leaves the items below a new one in a %s where they are",
  async (type) => {
    const subList: BlockNode = { type, content: [item("a"), item("b")] };
    const above = { type: "listItem" as const, content: [paragraph("one")] };
    const below = { type: "listItem" as const, content: [paragraph("new"), subList] };
    const opened = openEditor(documentOf({ type: "bulletList", content: [above, below] }));
    const { editor, model } = opened;
    const before = model();
    editor.commands.setTextSelection(11); // in "new"
    await checkEdit(opened, () => pressTab(opened));
    const levels: string[] = [];
    editor.state.doc.descendants((node, pos) => {
      if (node.isTextblock)
        levels.push(`${editor.state.doc.resolve(pos).depth} ${node.textContent}`);
    });
    expect(levels).toEqual(["2 one", "4 new", "4 a", "4 b"]);
    pressTab(opened, true);
    expect(model()).toEqual(before);
  },
);
