// @vitest-environment jsdom
import { expect, test } from "vitest";
import { everything } from "../../../../documents/testing/documents";
import { checkEdit, expectSame, type } from "../testing/check-edit";
import { openEditor } from "../testing/open-editor";

test("everything that a document can hold is written in, undone and saved", async () => {
  const opened = openEditor(everything);
  expectSame(opened.model(), everything);
  opened.editor.commands.setTextSelection(5);
  const after = await checkEdit(opened, () => type(opened.editor, "new "));
  expect(JSON.stringify(after.doc)).toContain("new ");
  expect(opened.messages).toEqual([]);
});
