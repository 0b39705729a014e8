// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { expect, test } from "vitest";
import { atTheLimits } from "../../../../documents/testing/documents";
import { applyChange } from "../edits/apply-change";
import { setDocumentReview } from "../model/review";
import { type } from "../testing/check-edit";
import { openEditor } from "../testing/open-editor";

// Each row starts from a document at the named limit, so one more step breaks the rule whose
// sentence comes last.
test.each<[string, keyof typeof atTheLimits, (editor: Editor) => unknown, string]>([
  [
    "another column",
    "50 columns",
    (editor) => editor.chain().setTextSelection(4).addColumnAfter().run(),
    "Table cells overlap or exceed 50 columns.",
  ],
  [
    "another paragraph",
    "5,000 blocks",
    (editor) => editor.commands.splitBlock(),
    "Document contains too many elements.",
  ],
  [
    "an author without a name",
    "1,000 comments",
    (editor) => setDocumentReview(editor, { author: " " }),
    "Invalid document review settings.",
  ],
])("%s is refused as a whole, and whoever asked gets the reason", (_, limit, change, reason) => {
  const { editor, messages } = openEditor(atTheLimits[limit]);
  const { state } = editor;
  // Within applyChange the reason goes back to the caller, and messages stays empty. The same
  // change made directly, further down, reports it there instead.
  expect(applyChange(() => change(editor))).toBe(reason);
  // The same object, not just equal content: no part of the change was applied.
  expect(editor.state.doc).toBe(state.doc);
  expect(messages).toEqual([]);

  change(editor);
  expect(messages).toEqual([reason]);
  // A refusal doesn't block the editor: a letter adds no column or block, so it still goes in.
  expect(applyChange(() => type(editor, "a"))).toBeUndefined();
  expect(editor.state.doc).not.toBe(state.doc);
});

test("a read-only document stays as it is, and can be searched", () => {
  const { editor } = openEditor(atTheLimits["lists in lists"], { editable: false });
  const { doc } = editor.state;
  type(editor, "a");
  editor.commands.selectAll();
  // With everything selected, this would empty the document if the guard let it through. Selecting
  // changes no content, so that does pass, and the selection remains.
  editor.commands.deleteSelection();
  expect(editor.state.doc).toBe(doc);
  expect(editor.state.selection.empty).toBe(false);
});
