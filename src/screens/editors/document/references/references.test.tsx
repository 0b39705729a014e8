// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { act } from "react";
import { expect, test } from "vitest";
import type { CitationNode, InlineNode } from "../../../../documents/model/rich-document";
import { documentOf, heading, paragraph } from "../../../../documents/testing/documents";
import { actAndDraw } from "../../../testing/act-and-draw";
import { dialog, fieldValue } from "../../../testing/dialog-controls";
import { type } from "../testing/check-edit";
import { openScreen } from "../testing/document-screen";

const footnote = (text: string): InlineNode => ({ type: "footnote", attrs: { text } });
const endnote = (text: string): InlineNode => ({ type: "endnote", attrs: { text } });
const cite = (key: string, author: string): CitationNode => ({
  type: "citation",
  attrs: { key, author, year: "1843", title: "Notes", publisher: "" },
});

/** The text with its numbers, as the page shows it. */
const shown = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);

const undo = (editor: Editor) => actAndDraw(() => editor.commands.undo());

test("notes are numbered by their place, each kind for itself", async () => {
  const screen = await openScreen(
    documentOf(
      paragraph("one", footnote("a"), " two", endnote("b")),
      paragraph("three", footnote("c")),
    ),
  );
  const { editor } = screen;
  const text = () => shown(".document-content > p");
  expect(text()).toEqual(["one1 two[1]", "three2"]);

  await screen.select(1, 4);
  await screen.click("References", "Endnote");
  await screen.fill({ "Note text": "new" });
  await screen.clickAndCheck("Apply");
  expect(text()).toEqual(["one[1]1 two[2]", "three2"]);
  expect(shown(".document-endnotes")).toEqual(["Footnotes1. a2. c", "Notes1. new2. b"]);

  // A paragraph moves to the front, and back.
  const last = editor.state.doc.lastChild!;
  const from = editor.state.doc.firstChild!.nodeSize;
  await act(async () =>
    editor.view.dispatch(editor.state.tr.delete(from, from + last.nodeSize).insert(0, last)),
  );
  expect(text()).toEqual(["three1", "one[1]2 two[2]"]);
  await undo(editor);
  expect(text()).toEqual(["one[1]1 two[2]", "three2"]);
});

test("what is written in a dialog is in the draft until it is given up", async () => {
  const screen = await openScreen(documentOf(paragraph("one")));
  await screen.select(1, 4);
  await screen.click("References", "Footnote");
  expect(screen.unfinishedModel()).toBeUndefined();
  await screen.fill({ "Note text": "half" });
  expect(screen.unfinishedModel()!.doc.content).toEqual([paragraph("one", footnote("half"))]);
  await screen.click("Cancel", "Discard");
  expect(screen.unfinishedModel()).toBeUndefined();

  await screen.click("References", "Citation");
  await screen.fill({ Author: "Ada", Year: "1843" }); // without a title it is no citation yet
  expect(screen.unfinishedModel()).toBeUndefined();
  await screen.fill({ Title: "Notes" });
  expect(screen.unfinishedModel()!.doc.content).toEqual([
    paragraph("one", { ...cite("", "Ada"), attrs: expect.objectContaining({ title: "Notes" }) }),
  ]);
  await screen.click("Close Citation", "Discard");

  await screen.click("Layout", "Page setup");
  await screen.fill({ Header: "Draft of May" });
  expect(screen.unfinishedModel()!.layout).toMatchObject({ header: "Draft of May" });
  await screen.click("Cancel", "Discard");
  expect(screen.unfinishedModel()).toBeUndefined();

  await screen.click("Review", "New comment");
  expect(screen.unfinishedModel()).toBeUndefined();
  const { editor } = document.querySelector<HTMLElement & { editor: Editor }>(
    ".comment-edit-content",
  )!;
  await actAndDraw(() => editor.commands.insertContent("half a thought"));
  expect(screen.unfinishedModel()!.review!.comments).toMatchObject([{ text: "half a thought" }]);
  expect(screen.model().review?.comments ?? []).toEqual([]);
  await screen.click("Cancel", "Discard");
  expect(screen.unfinishedModel()).toBeUndefined();
});

test("a note that is changed keeps its place", async () => {
  const screen = await openScreen(documentOf(paragraph("one", footnote("a"), " two")));
  await screen.doubleClick(".reference-note");
  expect(dialog()!.ariaLabel).toBe("Edit footnote");
  await screen.fill({ "Note text": " b\nc " });
  await screen.clickAndCheck("Apply");
  expect(screen.model().doc.content).toEqual([paragraph("one", footnote("b\nc"), " two")]);
});

test("writing goes on behind a reference that was edited", async () => {
  const screen = await openScreen(documentOf(paragraph("one", footnote("a"), " two")));
  await screen.select(1, 4); // as a double-click does
  await screen.doubleClick(".reference-note");
  await screen.fill({ "Note text": "b" });
  await screen.click("Apply");
  await act(async () => type(screen.editor, "X"));
  expect(shown(".document-content > p")).toEqual(["one1X two"]);
});

test("program text isn't taken apart for a note", async () => {
  const screen = await openScreen(
    documentOf({ type: "codeBlock", content: [{ type: "text", text: "let a;" }] }),
  );
  await screen.select(3);
  await screen.click("References", "Footnote");
  await screen.fill({ "Note text": "a" });
  await screen.clickAndCheck("Apply");
  expect(shown(".document-content > *")).toEqual(["let a;", "1"]);
});

test("contents list the headings down to their level, also when these go", async () => {
  const screen = await openScreen(
    documentOf(
      { type: "tableOfContents", attrs: { levels: 2 } },
      heading(1, "One"),
      heading(2, "Two"),
      heading(3, "Three"),
    ),
  );
  const lines = () => shown(".document-reference-block > *");
  expect(lines()).toEqual(["Contents", "One", "Two"]);
  await screen.doubleClick(".document-reference-block p");
  await screen.fill({ "Heading levels": "3" });
  await screen.clickAndCheck("Apply");
  expect(lines()).toEqual(["Contents", "One", "Two", "Three"]);

  const { editor } = screen;
  await actAndDraw(() =>
    editor.commands.deleteRange({ from: 1, to: editor.state.doc.content.size }),
  );
  expect(lines()).toEqual(["Contents", "Add headings to build your contents."]);
  await undo(editor);
  expect(lines()).toEqual(["Contents", "One", "Two", "Three"]);
});

test("one source is one entry, however often it is cited", async () => {
  const screen = await openScreen(
    documentOf(paragraph("a", cite("1", "Ada"), "b", cite("2", "Babbage"), "c", cite("1", "Ada")), {
      type: "bibliography",
    }),
  );
  const entries = () => shown(".document-reference-block > p");
  const ada = { Author: "Ada ", Year: "1843", Title: "Notes" };

  await screen.select(1);
  await screen.click("References", "Citation");
  await screen.fill(ada);
  await screen.clickAndCheck("Insert citation");
  expect(entries()).toEqual(["Ada (1843). Notes.", "Babbage (1843). Notes."]);

  await screen.doubleClick(".reference-citation");
  await screen.fill({ Author: "Lovelace" });
  await screen.clickAndCheck("Save citation");
  expect(shown(".reference-citation")).toEqual([
    "(Lovelace, 1843)",
    "(Lovelace, 1843)",
    "(Babbage, 1843)",
    "(Lovelace, 1843)",
  ]);

  await screen.doubleClick(".document-reference-block");
  await screen.click("Edit Babbage · Notes");
  await screen.fill({ Author: "Lovelace" });
  await screen.clickAndCheck("Save citation");
  expect(entries()).toEqual(["Lovelace (1843). Notes."]);

  await screen.doubleClick(".document-reference-block");
  await screen.click("Add citation");
  expect(fieldValue("Author")).toBe("");
  await screen.fill(ada);
  await screen.clickAndCheck("Insert citation");
  expect(screen.editor.state.doc.child(1).toString()).toBe("paragraph(citation)");
  expect(entries()).toEqual(["Lovelace (1843). Notes.", "Ada (1843). Notes."]);
});

test("references of a read-only document don't open", async () => {
  const screen = await openScreen(documentOf(paragraph("a", cite("1", "Ada"))), {
    editable: false,
  });
  await screen.doubleClick(".reference-citation");
  expect(dialog()).toBeNull();
});
