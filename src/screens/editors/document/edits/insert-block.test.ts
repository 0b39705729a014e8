// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { checkEdit, type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";
import { insertBlock } from "./insert-block";

test("writing goes on right behind new contents, also before a page break", async () => {
  const opened = openEditor(documentOf(paragraph(), { type: "pageBreak" }, paragraph("chapter")));
  const { editor } = opened;
  await checkEdit(opened, () => insertBlock(editor, "tableOfContents", { levels: 3 }));
  type(editor, "a");
  expect(
    editor.state.doc.children.map(({ type, textContent }) => textContent || type.name),
  ).toEqual(["tableOfContents", "a", "pageBreak", "chapter"]);
});
