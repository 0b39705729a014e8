// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { CellNode, Mark, ParagraphNode } from "../../../../documents/model/rich-document";
import { documentOf, row, styled, text } from "../../../../documents/testing/documents";
import { checkEdit, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

test("a new row and column of a table look like the cells beside them", async () => {
  const font: Mark = { type: "textStyle", attrs: { fontFamily: "Georgia" } };
  const attrs = { spaceAfter: 0, textAlign: "right" } as const;
  const price: CellNode = {
    type: "tableCell",
    content: [styled(attrs, text("5", font, { type: "bold" }))],
  };
  const opened = openEditor(documentOf({ type: "table", content: [row(price)] }));
  const { editor, model } = opened;
  editor.commands.setTextSelection(5);
  await checkEdit(opened, () => editor.commands.addColumnAfter());
  await checkEdit(opened, () => {
    editor.chain().addRowAfter().goToNextCell().goToNextCell().run();
    type(editor, "6");
  });

  const [table] = model().doc.content!;
  const cells = (table!.content as { content: CellNode[] }[]).flatMap(({ content }) => content);
  const [, right, below, corner] = cells.map(({ content }) => content![0] as ParagraphNode);
  expect(right).toMatchObject({ attrs, marks: [font] });
  expect(below).toMatchObject({ attrs, content: [text("6", font)] });
  expect(corner).toMatchObject({ attrs, marks: [font] });
});
