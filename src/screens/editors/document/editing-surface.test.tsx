// @vitest-environment jsdom
import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { documentOf, paragraph } from "../../../documents/testing/documents";
import { fakeTamwick } from "../../testing/fake-tamwick";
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

test("without a dictionary, the box for spelling says so instead of being ticked", async () => {
  const tamwick = fakeTamwick({ canCheckSpelling: () => false });
  const before = window.tamwick;
  Object.assign(window, { tamwick });
  onTestFinished(() => void Object.assign(window, { tamwick: before }));
  const { click } = await openScreen(documentOf(paragraph("text")));
  await click("Review");
  const box = [...document.querySelectorAll("label")].find((label) =>
    label.textContent.startsWith("Spell check"),
  )!;
  expect((box.control as HTMLInputElement).checked).toBe(false);
  expect(box.parentElement!.textContent).toContain("No dictionary is installed.");
});
