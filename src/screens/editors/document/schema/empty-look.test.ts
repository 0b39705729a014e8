// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { Mark } from "../../../../documents/model/rich-document";
import { documentOf, item, paragraph, text } from "../../../../documents/testing/documents";
import { insertBlock } from "../edits/insert-block";
import { toggleList } from "../edits/toggle-list";
import { checkEdit, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor, type OpenEditor } from "../testing/open-editor";

test("an empty line of a Word file has its own height, and gives its look to what is typed", async () => {
  const marks: Mark[] = [{ type: "textStyle", attrs: { fontSize: "20pt" } }];
  const opened = openEditor(documentOf({ type: "paragraph", marks }, paragraph("below")));
  const { editor, model } = opened;
  const line = () => (editor.view.dom.firstElementChild as HTMLElement).style.fontSize;
  expect(line()).toBe("20pt");
  editor.commands.insertContentAt(editor.state.doc.content.size - 1, " it");
  expect(model().doc.content![0]).toMatchObject({ type: "paragraph", marks });

  editor.commands.setTextSelection(1);
  await checkEdit(opened, () => type(editor, "a"));
  expect(model().doc.content![0].content).toEqual([{ type: "text", text: "a", marks }]);
  expect(line()).toBe("");
});

test("a new item keeps its look when it moves into the list above it", async () => {
  const mark: Mark = { type: "textStyle", attrs: { fontFamily: "Georgia" } };
  const list = item(paragraph(text("one", mark)));
  const opened = openEditor(documentOf({ type: "bulletList", content: [list] }));
  const { editor, model } = opened;
  editor.commands.setTextSelection(6);
  await checkEdit(opened, () => {
    editor.commands.splitListItem("listItem");
    editor.commands.sinkListItem("listItem");
    type(editor, "two");
  });
  expect(JSON.stringify(model().doc)).toContain(JSON.stringify(text("two", mark)));
});

test.each<[string, (opened: OpenEditor) => void]>([
  ["- ", ({ editor }) => type(editor, "- ")],
  ["1. ", ({ editor }) => type(editor, "1. ")],
  ["the button for lists", (opened) => toggleList(opened as never, "bulletList")],
  ["a page break", ({ editor }) => insertBlock(editor, "pageBreak")],
  [
    "a look at the line before",
    ({ editor }) => {
      type(editor, "one");
      editor.commands.splitBlock();
      editor.commands.setTextSelection(1);
      editor.commands.setTextSelection(editor.state.doc.content.size);
    },
  ],
])("writing goes on in the chosen font after %s", async (_, act) => {
  const mark: Mark = { type: "textStyle", attrs: { fontFamily: "Georgia" } };
  const opened = openEditor(documentOf(paragraph()));
  opened.editor.commands.setMark("textStyle", { fontFamily: "Georgia" });
  const after = await checkEdit(opened, () => {
    act(opened);
    type(opened.editor, "two");
  });
  expect(JSON.stringify(after.doc)).toContain(JSON.stringify(text("two", mark)));
});

test("a font that is chosen for all of the text reaches the lines without any", async () => {
  const lines = Array.from({ length: 60 }, (_, i) => paragraph(i % 2 ? "" : "one"));
  const opened = openEditor(documentOf(...lines, paragraph()));
  const after = await checkEdit(opened, () => {
    opened.editor.chain().selectAll().setMark("textStyle", { fontFamily: "Georgia" }).run();
    opened.editor.commands.setTextSelection(opened.editor.state.doc.content.size);
    type(opened.editor, "two");
  });
  const mark: Mark = { type: "textStyle", attrs: { fontFamily: "Georgia" } };
  expect(after.doc.content?.at(1)).toMatchObject({ marks: [mark] });
  expect(after.doc.content?.at(-1)).toMatchObject(paragraph(text("two", mark)));
});
