// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const row = (...texts: string[]) => ({
  type: "tableRow" as const,
  content: texts.map((text) => ({ type: "tableCell" as const, content: [paragraph(text)] })),
});

test.each([
  ["ArrowUp", "a|Xb|c|d|e|f"],
  ["ArrowDown", "a|b|c|d|e|Xf"],
])("%s stays in its column after Tab selected the next cell's text", (key, after) => {
  const { editor } = openEditor(
    documentOf({ type: "table", content: [row("a", "b"), row("c", "d"), row("e", "f")] }),
  );
  const press = (key: string) =>
    editor.view.dom.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  editor.commands.setTextSelection(16); // before "c"
  press("Tab");
  press(key);
  type(editor, "X");
  expect(editor.state.doc.textBetween(0, editor.state.doc.content.size, "|")).toBe(after);
});
