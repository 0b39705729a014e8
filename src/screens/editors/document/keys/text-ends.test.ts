// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

test.each([
  ["Home", true, ["X", "", "text", ""]],
  ["End", true, ["", "text", "", "X"]],
  ["ArrowRight", false, ["", "text", "", "X"]],
])("%s leads out of the text that blocks without text begin and end", (key, ctrlKey, shown) => {
  const { editor } = openEditor(
    documentOf({ type: "tableOfContents", attrs: { levels: 3 } }, paragraph("text"), {
      type: "bibliography",
    }),
  );
  editor.commands.selectAll();
  editor.view.dom.dispatchEvent(new KeyboardEvent("keydown", { key, ctrlKey, bubbles: true }));
  type(editor, "X");
  expect(editor.state.doc.children.map(({ textContent }) => textContent)).toEqual(shown);
});
