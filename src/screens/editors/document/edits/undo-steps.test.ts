// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, heading, item, paragraph } from "../../../../documents/testing/documents";
import type { OpenDocument } from "../open-document";
import { paste, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";
import { clearFormatting } from "./clear-formatting";
import { insertBlock } from "./insert-block";
import { setParagraphs } from "./set-paragraphs";
import { toggleList } from "./toggle-list";

test("undo takes back a hasty command or paste without the words typed around it", () => {
  const { editor } = openEditor(documentOf(paragraph("")));
  const shown = () =>
    `${editor.state.doc.textContent} ${editor.state.doc.firstChild!.attrs.textAlign}`;
  type(editor, "ab");
  editor.commands.setTextAlign("right");
  type(editor, "cd");
  paste(editor, "", "ef");

  const states = [shown()];
  while (editor.can().undo()) {
    editor.commands.undo();
    states.push(shown());
  }
  expect(states).toEqual(["abcdef right", "abcd right", "ab right", "ab null", " null"]);
});

test.each([
  ["cleared", (document: OpenDocument) => clearFormatting(document)],
  ["a list", (document: OpenDocument) => toggleList(document, "bulletList")],
  ["a page break", ({ editor }: OpenDocument) => insertBlock(editor, "pageBreak")],
])("%s: undo keeps the words that were typed right before", (_, command) => {
  const { editor } = openEditor(documentOf(heading(1, "")));
  type(editor, "ab");
  const { doc } = editor.state;
  command({ editor } as OpenDocument);
  expect(editor.state.doc.eq(doc)).toBe(false);
  editor.commands.undo();
  expect(editor.state.doc.eq(doc)).toBe(true);
});

test("undo takes back what was typed over a selection, and not the words before it", () => {
  const points = ["three", "four"].map((text) => item(paragraph(text)));
  const list = { type: "bulletList" as const, content: points };
  const { editor } = openEditor(documentOf(paragraph("one"), list));
  editor.commands.setTextSelection(4);
  type(editor, " two");
  for (const selected of [
    { from: 5, to: 8 }, // the word
    { from: 3, to: 16 }, // from there into the list
  ]) {
    const { doc } = editor.state;
    editor.commands.setTextSelection(selected);
    type(editor, "ab");
    const typed = editor.state.doc;
    editor.commands.undo();
    expect(String(editor.state.doc)).toBe(String(doc));
    editor.commands.redo();
    expect(String(editor.state.doc)).toBe(String(typed));
  }
});

test("the selection stays while settings of its paragraphs come and go", () => {
  const { editor } = openEditor(documentOf(paragraph("ab"), paragraph("cd"), paragraph("ef")));
  editor.commands.setTextSelection({ from: 2, to: 7 });
  const before = editor.state.selection.toJSON();
  setParagraphs(editor, { textAlign: "right" });
  for (const turn of ["undo", "redo", "undo", "redo"] as const) {
    editor.commands[turn]();
    expect(editor.state.selection.toJSON()).toEqual(before);
  }
});

test("undo brings back an empty list that was selected as a whole, and what was there before", () => {
  const content = [item(paragraph("a")), item(paragraph())];
  const { editor } = openEditor(documentOf({ type: "bulletList", content }));
  const states = [editor.state.doc];
  editor.commands.deleteRange({ from: 3, to: 4 });
  states.push(editor.state.doc);
  editor.commands.setTextSelection({ from: 3, to: 7 });
  toggleList({ editor } as OpenDocument, "orderedList");
  for (const state of states.toReversed()) {
    editor.commands.undo();
    expect(String(editor.state.doc)).toBe(String(state));
  }
});
