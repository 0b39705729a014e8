// @vitest-environment jsdom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { documentOf, paragraph } from "../../../documents/testing/documents";
import { type } from "./testing/check-edit";
import { openScreen } from "./testing/document-screen";

test("what is typed into a document just opened stands before its text", async () => {
  const contents = { type: "tableOfContents", attrs: { levels: 3 } } as const;
  const { editor, model } = await openScreen(documentOf(contents, paragraph("text")));
  expect(document.activeElement).toBe(editor.view.dom);
  await act(async () => type(editor, "A "));
  expect(model().doc.content).toMatchObject([contents, { content: [{ text: "A text" }] }]);
});

test("a read-only document has the keyboard, and Ctrl+A selects its text alone", async () => {
  const { editor } = await openScreen(documentOf(paragraph("text")), { editable: false });
  expect(document.activeElement).toBe(editor.view.dom); // so that keys scroll it
  vi.spyOn(Element.prototype, "checkVisibility").mockReturnValue(true);
  document.body.dispatchEvent(
    new KeyboardEvent("keydown", { key: "a", ctrlKey: true, bubbles: true }),
  );
  expect(getSelection()!.toString()).toBe("text");
});
