// @vitest-environment jsdom
import { expect, test } from "vitest";
import { cell, documentOf, paragraph, row, text } from "../../../../documents/testing/documents";
import { type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

test("letters too long for a browser stand in short pieces, none of which parts a character", () => {
  const thumb = `👍${"🏿".repeat(500)}`;
  const content = [row(cell(thumb), cell("b"))];
  const { editor } = openEditor(
    documentOf(paragraph("a", text("\u0301".repeat(450), { type: "bold" })), {
      type: "table",
      content,
    }),
  );
  const pieces = () =>
    [...editor.view.dom.querySelectorAll<HTMLElement>("[style*=inline-block]")].map(
      ({ textContent }) => textContent.length,
    );
  expect(pieces()).toEqual([200, 200, 50, 400, 400, 200]);
  editor.commands.setTextSelection(1);
  type(editor, "x");
  expect(pieces()).toEqual([200, 200, 50, 400, 400, 200]);
  expect(editor.view.dom.textContent).toContain(thumb);
});
