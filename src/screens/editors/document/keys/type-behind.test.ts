// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { changeReview } from "../model/review";
import { checkEdit, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

const note = { type: "footnote", attrs: { text: "A long note" } } as const;

test("what is typed on a note is recorded behind it while changes are tracked", () => {
  const { editor } = openEditor(documentOf(paragraph("one", note, " two")));
  changeReview(editor, { enabled: true });
  editor.commands.setNodeSelection(4);
  type(editor, "new");
  const written = 'paragraph("one", footnote, insertion("new"), " two")';
  expect(`${editor.state.doc}`).toBe(`doc(${written})`);
});

test.each<[place: string, block: BlockNode, at: number, written: string]>([
  ["a note", paragraph("one", note, " two"), 7, 'paragraph("one", footnote, "new two")'],
  ["a page break", { type: "pageBreak" }, 3, 'pageBreak, paragraph("new")'],
])("what is typed on %s goes behind it", async (_, block, at, written) => {
  const opened = openEditor(documentOf(paragraph("a"), block, paragraph("b")));
  const { editor } = opened;
  editor.commands.setNodeSelection(at);
  await checkEdit(opened, () => type(editor, "new"));
  expect(`${editor.state.doc}`).toBe(`doc(paragraph("a"), ${written}, paragraph("b"))`);
});
