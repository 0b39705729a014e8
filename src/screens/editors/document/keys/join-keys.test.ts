// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { undoDepth } from "@tiptap/pm/history";
import { Selection } from "@tiptap/pm/state";
import { expect, test } from "vitest";
import { textOf } from "../../../../documents/model/references";
import type { BlockNode } from "../../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  heading,
  item,
  paragraph,
  row,
  styled,
  text,
} from "../../../../documents/testing/documents";
import { checkEdit } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const table = (...content: Parameters<typeof row>): BlockNode => ({
  type: "table",
  content: [row(...content)],
});
const spaced = styled({ spaceAfter: 20 });

function press({ view }: Editor, keys: KeyboardEventInit = {}) {
  const options = { key: "Delete", ...keys, bubbles: true, cancelable: true };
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
  press(editor, { ctrlKey: true });
  expect(model()).toEqual(before);
  expect(undoDepth(editor.state)).toBe(0);
  expect(editor.state.selection.from).toBe(at);
});

const list = (...content: ReturnType<typeof item>[]): BlockNode => ({
  type: "bulletList",
  content,
});

test.each<[line: string, blocks: BlockNode[], after: string]>([
  [
    "an item with items below it",
    [list(item(paragraph("a"), list(item(paragraph("b")), item(paragraph("c")))))],
    'bulletList(listItem(paragraph("ab"), bulletList(listItem(paragraph("c")))))',
  ],
  [
    "an item with two levels below it",
    [list(item(paragraph("a"), list(item(paragraph("b"), list(item(paragraph("c")))))))],
    'bulletList(listItem(paragraph("ab"), bulletList(listItem(bulletList(listItem(paragraph("c")))))))',
  ],
  [
    "the last item",
    [list(item(paragraph("a"))), paragraph("b")],
    'bulletList(listItem(paragraph("ab")))',
  ],
  [
    "a paragraph above a list",
    [paragraph("a"), list(item(paragraph("b")), item(paragraph("c")))],
    'paragraph("ab"), bulletList(listItem(paragraph("c")))',
  ],
  [
    "a paragraph above program text",
    [paragraph("a"), { type: "codeBlock", content: [text("b\nc")] }],
    'paragraph("ab", hardBreak, "c")',
  ],
])("Delete at the end of %s draws up the next line", async (_, blocks, after) => {
  const opened = openEditor(documentOf(...blocks));
  const { state, commands } = opened.editor;
  commands.setTextSelection(Selection.atStart(state.doc).from + 1);
  await checkEdit(opened, () => press(opened.editor));
  expect(opened.editor.state.doc.children.join(", ")).toBe(after);
});

test("Delete and Backspace beside a table leave it, however often they are pressed", () => {
  const blocks = [paragraph("a"), table(cell("b"), cell("c")), paragraph("d")];
  const { editor, model } = openEditor(documentOf(...blocks));
  const before = model();
  const { size } = editor.state.doc.content;
  for (const [key, at, shiftKey] of [
    ["Delete", 2, false],
    ["Backspace", size - 2, false],
    ["Backspace", size - 2, true], // still held from a capital letter
  ] as const) {
    editor.commands.setTextSelection(at);
    for (let i = 0; i < 2; i += 1) press(editor, { key, shiftKey });
    expect(editor.state.selection.from).toBe(at);
  }
  expect(model()).toEqual(before);
});

test("Delete in an empty item draws the next one up", () => {
  const content = [item(paragraph()), item(paragraph("b"))];
  const { editor } = openEditor(documentOf({ type: "bulletList", content }));
  editor.commands.setTextSelection(3);
  press(editor);
  expect(`${editor.state.doc.firstChild}`).toBe('bulletList(listItem(paragraph("b")))');
});

test.each([
  ["an empty line, and stops", [paragraph(), paragraph("b")], [paragraph("b")]],
  ["nothing at the end", [paragraph()], [paragraph()]],
])("Backspace below a table takes away %s", (_, below, left) => {
  const { editor } = openEditor(documentOf(table(cell("a")), ...below));
  editor.commands.setTextSelection(editor.state.doc.firstChild!.nodeSize + 1);
  for (let i = 0; i < 3; i += 1) press(editor, { key: "Backspace" });
  expect(editor.state.doc.textContent).toBe(`a${left.map(textOf).join("")}`);
  expect(editor.state.doc.childCount).toBe(1 + left.length);
  expect(editor.state.selection.$from.depth).toBe(1);
});

test.each<[line: string, blocks: BlockNode[], at: number, after: string]>([
  [
    "below a quotation",
    [{ type: "blockquote", content: [paragraph("a")] }, paragraph("b")],
    6,
    'blockquote(paragraph("ab"))',
  ],
  [
    "in a quotation",
    [{ type: "blockquote", content: [paragraph("a"), paragraph("b")] }],
    5,
    'blockquote(paragraph("ab"))',
  ],
  [
    "below an empty item",
    [list(item(paragraph("a")), item(paragraph())), paragraph("b")],
    12,
    'bulletList(listItem(paragraph("a"))), paragraph("b")',
  ],
])("Backspace %s joins the lines", async (_, blocks, at, after) => {
  const opened = openEditor(documentOf(...blocks));
  opened.editor.commands.setTextSelection(at);
  await checkEdit(opened, () => press(opened.editor, { key: "Backspace" }));
  expect(opened.editor.state.doc.children.join(", ")).toBe(after);
});

test("Delete at the end of a list takes away the page break below it", async () => {
  const opened = openEditor(documentOf(list(item(paragraph("a"))), { type: "pageBreak" }, spaced));
  opened.editor.commands.setTextSelection(4);
  await checkEdit(opened, () => press(opened.editor));
  expect(`${opened.editor.state.doc}`).toBe('doc(bulletList(listItem(paragraph("a"))), paragraph)');
});

test("Backspace and Delete join lines that hidden text ends, and keep it", () => {
  const attrs = { id: 1, author: "Ada", date: "2024-05-31T09:00:00.000Z" };
  const gone = text("gone", { type: "deletion", attrs });
  const review = { enabled: false, author: "Ada", display: "final" as const, comments: [] };
  for (const [key, at] of [
    ["Delete", 2],
    ["Backspace", 12],
  ] as const) {
    const blocks = [paragraph("a", gone), paragraph(gone, "b")];
    const { editor } = openEditor({ ...documentOf(...blocks), review });
    editor.commands.setTextSelection(at);
    press(editor, { key });
    expect(String(editor.state.doc)).toBe('doc(paragraph("a", deletion("gonegone"), "b"))');
  }
});

test.each<[string, BlockNode]>([
  ["heading", heading(1, "Titel")],
  ["bulletList", list(item(paragraph("a")))],
])("a %s of which all text is deleted is still one", async (type, block) => {
  const opened = openEditor(documentOf(block));
  const { editor } = opened;
  const { doc } = editor.state;
  const { from } = Selection.atStart(doc);
  editor.commands.setTextSelection({ from, to: Selection.atEnd(doc).to });
  await checkEdit(opened, () => press(editor));
  expect(editor.state.doc.firstChild!.type.name).toBe(type);
});
