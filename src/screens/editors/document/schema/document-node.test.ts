// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { changeReview } from "../model/review";
import { type } from "../testing/check-edit";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";

test("page setup and review settings leave the drawn text in its place, ready for more", () => {
  const { editor } = openEditor(documentOf(paragraph("a"), paragraph("b")));
  const drawn = [...editor.view.dom.children];
  changeReview(editor, { author: "Anna" });
  editor.view.dispatch(editor.state.tr.setDocAttribute("pageLayout", null));
  expect([...editor.view.dom.children]).toEqual(drawn);
  type(editor, "c");
  expect(drawn.map(({ textContent }) => textContent)).toEqual(["ca", "b"]);
});
