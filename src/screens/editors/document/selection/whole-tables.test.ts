// @vitest-environment jsdom
import { Selection, TextSelection } from "@tiptap/pm/state";
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { cell, documentOf, paragraph, row } from "../../../../documents/testing/documents";
import { checkEdit, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const table = { type: "table" as const, content: [row(cell("one"), cell("two"))] };
const model = documentOf(paragraph("above"), table, paragraph("below"));
const all = "above|one|two|below";

test.each([
  ["from above into a cell", "ab|ove", "tw|o", "abXbelow"],
  ["from below into a cell", "be|low", "on|e", "aboveXlow"],
  ["from a cell into the next", "o|ne", "tw|o", "above|oX|two|below"],
  ["from a cell to the text below", "t|wo", "bel|ow", "above|one|tX|below"],
  ["from a cell to the text above", "t|wo", "ab|ove", "above|one|Xwo|below"],
])("what is selected %s is a whole, and gives way to a letter", async (_, from, to, after) => {
  const opened = openEditor(model);
  const { editor } = opened;
  const shown = () => editor.state.doc.textBetween(0, editor.state.doc.content.size, "|");
  expect(shown()).toBe(all);
  select(editor, from, to);
  await checkEdit(opened, () => type(editor, "X"));
  expect(shown()).toBe(after);
});

test("keys select a table and take it back", () => {
  const { editor } = openEditor(model);
  const selected = () => {
    const { doc, selection } = editor.state;
    return doc.textBetween(selection.from, selection.to, "|");
  };
  const shown = ["on|e", "be|low", "tw|o", "ab|ove"].map((to) => {
    select(editor, "ab|ove", to);
    return selected();
  });
  expect(shown).toEqual(["ove|one|two|", "ove|one|two|be", "ove", ""]);
});

const cellOf = (...content: BlockNode[]) => ({ type: "tableCell" as const, content });
const rule: BlockNode = { type: "horizontalRule" };

test.each([
  ["a line", cellOf(rule, paragraph("three"), rule)],
  ["another table", cellOf(table, paragraph("three"), table)],
])("text selected beside %s in a cell ends at text of the same cell", (_, first) => {
  const blocks: BlockNode[] = [{ type: "table", content: [row(first, cell("four"))] }];
  for (const around of [[], [paragraph("above")]]) {
    const { editor } = openEditor(documentOf(...around, ...blocks, ...around));
    const { doc } = editor.state;
    for (const [end, direction] of [
      [0, 1],
      [doc.content.size, -1],
    ] as const) {
      select(editor, "th|ree", "th|ree");
      const { $head } = Selection.findFrom(doc.resolve(end), direction, true)!;
      const { tr, selection } = editor.state;
      editor.view.dispatch(tr.setSelection(new TextSelection(selection.$anchor, $head)));
      expect(String(editor.state.selection.$head.parent)).toBe('paragraph("three")');
    }
  }
});

/** The places are written as "be|fore". */
function select(
  { state, view }: ReturnType<typeof openEditor>["editor"],
  from: string,
  to: string,
) {
  const place = (written: string) => {
    const [before, after] = written.split("|") as [string, string];
    let found = 0;
    state.doc.descendants((node, pos) => {
      if (node.text === before + after) found = pos + before.length;
    });
    return found;
  };
  view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, place(from), place(to))));
}
