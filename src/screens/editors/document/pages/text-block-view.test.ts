// @vitest-environment jsdom

import { expect, test } from "vitest";
import { documentOf, paragraph, styled, text } from "../../../../documents/testing/documents";
import { setParagraphs } from "../edits/set-paragraphs";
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

test("new settings come to the same element, which looks as if it had been made with them", () => {
  const settings = { textAlign: "center", spaceAfter: 20, keepNext: true, lineHeight: 2 } as const;
  const plain = documentOf(paragraph("a"));
  const { editor } = openEditor(plain);
  const element = editor.view.dom.firstChild!;
  const shownAs = (model: typeof plain) =>
    expect(element.isEqualNode(openEditor(model).editor.view.dom.firstChild)).toBe(true);
  setParagraphs(editor, settings);
  shownAs(documentOf(styled(settings, text("a"))));
  editor.commands.undo();
  shownAs(plain);
  expect(editor.view.dom.firstChild).toBe(element);
});
