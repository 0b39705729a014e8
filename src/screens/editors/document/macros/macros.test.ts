// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { MacroOutcome } from "../../../../core/model/macro";
import type { RichDocument } from "../../../../documents/model/rich-document";
import {
  documentOf,
  everything,
  heading,
  paragraph,
  text,
} from "../../../../documents/testing/documents";
import { checkEdit, type } from "../testing/check-edit";
import { openEditor } from "../testing/open-editor";
import { applyMacro } from "./apply-macro";
import { editorToWordRange, wordToEditorRange } from "./macro-selection";

const outcome = (changed: number, wordSelection?: unknown): MacroOutcome => ({
  changed,
  wordSelection,
  messages: [],
});

test("the selection counts otherwise in macros", () => {
  const { doc } = documentOf(paragraph("ab"), paragraph("c"));
  expect(editorToWordRange(doc, { from: 2, to: 6 })).toEqual({ start: 1, end: 4 });
  expect(wordToEditorRange(doc, { start: 3, end: 4 })).toEqual({ from: 5, to: 6 });
  expect(wordToEditorRange(doc, { start: 0, end: 99 })).toEqual({ from: 1, to: 6 });
  expect(wordToEditorRange(doc, { start: "0", end: 1 })).toBeUndefined();
  expect(editorToWordRange(everything.doc, { from: 1, to: 1 })).toBeUndefined();
});

const letter = documentOf(heading(1, "Title"), paragraph("one"), paragraph("two"));
const [title, one, two] = letter.doc.content!;
const date = "2024-05-31T09:00:00Z";
const comment = { id: 7, text: "why?", author: "Ada", date, resolved: false };

test.each<[string, Partial<RichDocument>]>([
  ["one paragraph", documentOf(title!, paragraph(text("1", { type: "bold" })), two!)],
  ["new paragraphs", documentOf(title!, paragraph("new"), paragraph("new"), one!, two!)],
  ["fewer paragraphs", documentOf(two!)],
  ["nothing at all", documentOf()],
  ["the page", { layout: { landscape: true } }],
  [
    "comments",
    {
      ...documentOf(title!, paragraph(text("one", { type: "comment", attrs: { id: 7 } })), two!),
      review: { comments: [comment] },
    },
  ],
])("a macro changes %s, and one Undo takes it back", async (_, change) => {
  const opened = openEditor(letter);
  const unchanged = opened.editor.state.doc.lastChild;
  const model = { ...opened.model(), ...change };
  await checkEdit(opened, () => applyMacro(opened.editor, model, outcome(1)));
  if (model.doc.content?.at(-1) === two) expect(opened.editor.state.doc.lastChild).toBe(unchanged);
});

test("the selection is where the macro left it, and text comes as it chose", () => {
  const { editor, model } = openEditor(letter);
  const typingMarks = [{ type: "bold" }];
  applyMacro(editor, letter, outcome(0, { start: 9, end: 9, typingMarks }));
  type(editor, "!");
  expect(model().doc.content![1]!.content).toEqual([text("one"), text("!", { type: "bold" })]);
});

test("a macro's edit is not tracked", () => {
  const { editor, model } = openEditor({ ...letter, review: { enabled: true } });
  applyMacro(editor, { ...model(), doc: documentOf(title!).doc }, outcome(1));
  expect(model().doc.content).toEqual([title]);
});
