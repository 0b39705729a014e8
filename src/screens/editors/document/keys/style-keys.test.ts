// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { Mark } from "../../../../documents/model/rich-document";
import { documentOf, paragraph, text } from "../../../../documents/testing/documents";
import { checkEdit } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

test("Ctrl+Alt+1 makes a heading that looks like one, and text again", async () => {
  const size: Mark = { type: "textStyle", attrs: { fontSize: "12pt" } };
  const model = { ...documentOf(paragraph(text("a", size))), layout: { defaultSize: 12 } };
  const opened = openEditor(model);
  const { view } = opened.editor;
  const press = () =>
    view.dom.dispatchEvent(
      new KeyboardEvent("keydown", { key: "1", ctrlKey: true, altKey: true, bubbles: true }),
    );
  await checkEdit(opened, press);
  expect(`${opened.editor.state.doc}`).toBe('doc(heading("a"))');
  press();
  expect(`${opened.editor.state.doc}`).toBe('doc(paragraph("a"))');
});
