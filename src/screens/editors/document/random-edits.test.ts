// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
import fc from "fast-check";
import { test } from "vitest";
import { validateRichDocument } from "../../../documents/model/validate";
import { everything } from "../../../documents/testing/documents";
import { smallPng } from "../../../documents/testing/pictures";
import { deleteCommentThread } from "./comments/comments";
import { changeReview, setDocumentReview } from "./model/review";
import { checkDocument, expectSame, paste, type } from "./testing/check-edit";
import { openEditor } from "./testing/open-editor";
import { resolveTrackedChanges } from "./tracking/resolve-changes";

const typed = ["a ", "0. ", "3. ", "- ", "# ", "> ", "```\n", "**b** ", "`c` ", "---", "a.org "];
const pasted = [
  "<p>a <b>b</b></p><p>c</p>",
  "<h2>a</h2><ul><li>b<ol start=0><li>c</ol></ul>",
  "<table><tr><td>a<td colspan=3>b<tr><td rowspan=70>c</table>",
  `<td style="color:#f00">a</td>`,
  `<li>a<img src="${smallPng}">b</li>`,
  `<pre><code>a\nb</code></pre><blockquote>c</blockquote><hr>`,
  "<p style='line-height:0;margin:9in -1px'>a<br><br>b<a href='http://b.org'>c</a></p>",
];
const keys: KeyboardEventInit[] = [
  ...["Enter", "Backspace", "Delete", "Tab"].map((key) => ({ key })),
  { key: "Tab", shiftKey: true },
  { key: "Enter", ctrlKey: true },
  { key: "Enter", shiftKey: true },
];
const commands = [
  "toggleBold",
  "toggleCode",
  "toggleBulletList",
  "toggleOrderedList",
  "toggleBlockquote",
  "toggleCodeBlock",
  "setHorizontalRule",
  "insertTable",
  "addColumnAfter",
  "addRowBefore",
  "deleteColumn",
  "deleteRow",
  "mergeOrSplit",
  "toggleHeaderRow",
  "clearNodes",
  "unsetAllMarks",
  "undo",
  "undo",
  "redo",
] as const;

type Edit = (editor: Editor) => unknown;

const edit = fc.oneof<fc.Arbitrary<Edit>[]>(
  fc.constantFrom(...typed).map((text) => (editor) => type(editor, text)),
  fc.constantFrom(...pasted).map((html) => (editor) => paste(editor, html)),
  fc.constantFrom(...keys).map((key) => ({ view }) => {
    view.dom.dispatchEvent(
      new KeyboardEvent("keydown", { ...key, bubbles: true, cancelable: true }),
    );
  }),
  fc.constantFrom(...commands).map((name) => (editor) => editor.commands[name]()),
  fc
    .constantFrom("accept" as const, "reject" as const)
    .map((decision) => (editor) => resolveTrackedChanges(editor, decision)),
  fc.constantFrom(1, 2, 3).map((id) => (editor) => deleteCommentThread(editor, id)),
  fc.boolean().map((enabled) => (editor) => {
    changeReview(editor, { enabled });
  }),
);

/**
 * Places in the document as parts of its length. Random floating-point numbers would
 * nearly all be nearly 0.
 */
const place = fc.integer({ min: 0, max: 1000 }).map((thousandths) => thousandths / 1000);

test("any edits leave a document that can be saved, and can all be undone", async () => {
  const run = fc.array(fc.tuple(place, fc.oneof(fc.constant(0), place), edit), {
    maxLength: 25,
    size: "max",
  });
  await fc.assert(
    fc.asyncProperty(run, async (edits) => {
      const { editor, model } = openEditor(everything);
      for (const [start, length, edit] of edits) {
        const { doc } = editor.state;
        const at = (part: number) => doc.resolve(Math.floor(part * doc.content.size));
        const selection = TextSelection.between(at(start), at(Math.min(start + length / 10, 1)));
        editor.view.dispatch(editor.state.tr.setSelection(selection));
        edit(editor);
        editor.state.doc.check();
        validateRichDocument(model());
      }
      await checkDocument(model(), editor.schema);
      while (editor.commands.undo());
      setDocumentReview(editor, everything.review!); // settings have no undo
      expectSame(model(), everything);
      editor.destroy();
    }),
    { numRuns: 60 },
  );
});
