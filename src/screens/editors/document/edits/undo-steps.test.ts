// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, heading, paragraph } from "../../../../documents/testing/documents";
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
