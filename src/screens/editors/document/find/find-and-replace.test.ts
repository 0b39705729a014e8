// @vitest-environment jsdom
import { act } from "react";
import { expect, test, vi } from "vitest";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { dialog } from "../../../testing/dialog-controls";
import type { DocumentEditorProps } from "../../editor-props";
import { checkEdit } from "../testing/check-edit";
import { openScreen } from "../testing/document-screen";
import { openEditor } from "../testing/open-editor";
import { documentSummary } from "../model/document-summary";
import { resolveTrackedChanges } from "../tracking/resolve-changes";
import { findNext, replaceAll } from "./find-and-replace";

const text = (text: string, ...marks: object[]) => ({ type: "text", text, marks });
const footnote = { type: "footnote", attrs: { text: "Kept." } };
const hardBreak = { type: "hardBreak" };

function open(paragraphs: object[][], settings: { editable?: boolean; review?: object } = {}) {
  const content = paragraphs.map((content) => ({ type: "paragraph", content }));
  const { review } = settings;
  const model = { kind: "document", doc: { type: "doc", content }, review } as RichDocument;
  const opened = openEditor(model, settings);
  const { editor, messages } = opened;
  const report = (message: string) => message && messages.push(message);
  const searched = { editor, props: { report } as unknown as DocumentEditorProps };
  const selected = () => {
    const { from, to } = editor.state.selection;
    return editor.state.doc.textBetween(from, to);
  };
  return { ...opened, searched, selected };
}

test.each([
  ["a.b", ["axb a.b A.B"], ["a.b", "A.B"]], // full stops are full stops
  ["ab", ["a", "b ab"], ["ab"]], // never from one paragraph into the next
  ["c(", ["a c( d"], ["c("]],
])("“%s” in %j finds %j, and then the first again", (query, paragraphs, found) => {
  const { searched, selected } = open(
    paragraphs.map((each) => [text(each)]),
    { editable: false },
  );
  for (const match of [...found, found[0]]) {
    findNext(searched, query);
    expect(selected()).toBe(match);
  }
});

test("what isn't there is said, and nothing changes", () => {
  const { searched, messages, model } = open([[text("One")]]);
  const before = model();
  findNext(searched, "two");
  replaceAll(searched, "two", "three");
  replaceAll(searched, "", "three");
  expect(messages).toEqual(["No matching text found.", "No matching text found."]);
  expect(model()).toEqual(before);
});

test("notes stay behind the new text, breaks go, and comments and formatting hold", async () => {
  const comment = { type: "comment", attrs: { id: 7 } };
  const opened = open(
    [
      [
        text("old", { type: "bold" }, comment),
        footnote,
        hardBreak,
        text("name, old"),
        text("name"),
      ],
    ],
    { review: { comments: [commentRecord(7)] } },
  );
  await checkEdit(opened, () => replaceAll(opened.searched, "OldName", "New"));
  const paragraph = opened.editor.state.doc.firstChild!;
  expect(paragraph.children.map((node) => node.text ?? node.type.name)).toEqual([
    "New",
    "footnote",
    ", New",
  ]);
  expect(paragraph.firstChild!.marks.map((mark) => mark.type.name)).toEqual(["bold", "comment"]);
});

test("text that the review display hides is neither found nor lost", async () => {
  const attrs = { id: 1, author: "Ada", date: "2026-01-01T00:00:00.000Z" };
  const deleted = (words: string) => text(words, { type: "deletion", attrs });
  const opened = open([[text("no "), deleted("part "), text("part, no "), deleted("part")]], {
    review: { display: "final" },
  });
  await checkEdit(opened, () => replaceAll(opened.searched, "no part", "all"));
  expect(opened.editor.state.doc.textContent).toBe("allpart , no part");
  findNext(opened.searched, "part");
  expect(opened.messages).toEqual(["No matching text found."]);
});

test("while changes are tracked, each of many matches is a change, and new bold none", async () => {
  const before = Array.from({ length: 60 }, () => [text("an old name")]);
  const opened = open(before, { review: { enabled: true } });
  const { editor, searched, messages } = opened;
  await checkEdit(opened, () => replaceAll(searched, "old", "new"));
  await checkEdit(opened, () => editor.chain().selectAll().toggleBold().run());
  expect(messages).toEqual([]);
  const { revisions } = documentSummary(editor.state.doc);
  expect(new Set(revisions.map(({ id }) => id)).size).toBe(60);
  resolveTrackedChanges(editor, "reject");
  const bold = { type: "bold" };
  expect(editor.state.doc.toJSON()).toMatchObject({
    content: before.map(() => ({ content: [text("an old name", bold)] })),
  });
});

test("an empty replacement deletes the text alone", () => {
  const { searched, editor } = open([[text("a b"), footnote, text("c a bc")]]);
  replaceAll(searched, "bc", "");
  expect(editor.state.doc.textContent).toBe("a  a ");
  expect(editor.state.doc.firstChild!.childCount).toBe(3);
});

test("a file is searched with Ctrl+F, also on a Russian keyboard, and can close meanwhile", async () => {
  vi.stubGlobal("CSS", { highlights: new Map() });
  vi.spyOn(Element.prototype, "checkVisibility").mockReturnValue(true);
  const screen = await openScreen(documentOf(paragraph("text")));
  const keys = { key: "а", code: "KeyF", ctrlKey: true, bubbles: true };
  await act(async () => void document.body.dispatchEvent(new KeyboardEvent("keydown", keys)));
  expect(dialog()!.textContent).toContain("Find and replace");
  await screen.close();
});

function commentRecord(id: number) {
  const date = "2030-01-02T03:04:05.000Z";
  return { id, text: "Why?", author: "Ada", initials: "A", date, dateUtc: date, resolved: false };
}
