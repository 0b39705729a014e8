// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { paste, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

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
