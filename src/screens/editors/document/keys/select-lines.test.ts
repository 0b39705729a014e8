// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

test.each([
  ["ArrowDown", 2, [4, 7]], // behind "one", and then before "two"
  ["ArrowUp", 9, [7]],
])("Shift+%s stops at a page break", (key, from, ends) => {
  const { editor } = openEditor(
    documentOf(paragraph("one"), { type: "pageBreak" }, paragraph("two")),
  );
  editor.commands.setTextSelection(from);
  const reached = ends.map(() => {
    const press = new KeyboardEvent("keydown", { key, shiftKey: true, bubbles: true });
    editor.view.dom.dispatchEvent(press);
    return editor.state.selection.head;
  });
  expect(reached).toEqual(ends);
  expect(editor.state.selection.anchor).toBe(from);
});
