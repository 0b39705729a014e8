// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { paste, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";
import { setParagraphs } from "./set-paragraphs";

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
