// @vitest-environment jsdom

import { expect, test } from "vitest";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { openEditor } from "../testing/open-editor";

test("a word that would keep browsers busy for minutes may be divided anywhere", () => {
  const { editor } = openEditor(documentOf(paragraph("ж".repeat(60_000)), paragraph("short")));
  const wordBreaks = () =>
    [...editor.view.dom.querySelectorAll("p")].map(({ style }) => style.wordBreak);
  expect(wordBreaks()).toEqual(["break-all", ""]);
  editor.commands.insertContentAt(30_000, " and ");
  expect(wordBreaks()).toEqual(["", ""]);
  editor.commands.undo();
  expect(wordBreaks()).toEqual(["break-all", ""]);
});
