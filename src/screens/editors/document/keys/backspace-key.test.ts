// @vitest-environment jsdom
import { expect, test } from "vitest";
import { textOf } from "../../../../documents/model/references";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { cell, documentOf, paragraph, row } from "../../../../documents/testing/documents";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

test.each([
  ["an empty line, and stops", [paragraph(), paragraph("b")], [paragraph("b")]],
  ["nothing at the end", [paragraph()], [paragraph()]],
])("Backspace below a table takes away %s", (_, below, left) => {
  const table: BlockNode = { type: "table", content: [row(cell("a"))] };
  const { editor } = openEditor(documentOf(table, ...below));
  const { view, state, commands } = editor;
  commands.setTextSelection(state.doc.firstChild!.nodeSize + 1);
  for (let i = 0; i < 3; i += 1)
    view.dom.dispatchEvent(
      new KeyboardEvent("keydown", { key: "Backspace", bubbles: true, cancelable: true }),
    );
  expect(editor.state.doc.textContent).toBe(`a${left.map(textOf).join("")}`);
  expect(editor.state.doc.childCount).toBe(1 + left.length);
  expect(editor.state.selection.$from.depth).toBe(1);
});
