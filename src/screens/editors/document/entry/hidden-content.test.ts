// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { expect, test } from "vitest";
import type { DocumentReview } from "../../../../documents/model/review-state";
import type { InlineNode, Mark } from "../../../../documents/model/rich-document";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { checkEdit, paste } from "../testing/check-edit";
import { openEditor } from "../testing/open-editor";
import { resolveTrackedChanges } from "../tracking/resolve-changes";

const change = (type: "insertion" | "deletion", text: string): InlineNode => {
  // The id is the length of the type's name: 8 for a deletion, 9 for an insertion. So the two
  // never share one, and a test can give the deletion's as "deletion".length.
  const attrs = { id: type.length, author: "Ada", date: "2026-01-01T00:00:00.000Z" };
  return { type: "text", text, marks: [{ type, attrs } as Mark] };
};
/**
 * The first paragraph has runs of 13, 4, 6 and 4 characters, so its text spans positions 1 to 28,
 * with "any " from 14 to 18. The last test copies by these positions, so other words here would
 * shift them.
 */
const contract = documentOf(
  paragraph("Paid without ", change("deletion", "any "), change("insertion", "every "), "cut."),
  paragraph(change("deletion", "Signed "), "Ada"),
);

/** With what a reader sees of the changes: -deleted- and +inserted+. */
function marked({ state }: Editor): string {
  // Strike counts as a deletion and underline as an insertion, so a change that arrives as mere
  // formatting still shows. With both marks, the minus wins.
  const sign = ({ marks }: Node) =>
    marks.some(({ type }) => /deletion|strike/.test(type.name))
      ? "-"
      : marks.some(({ type }) => /insertion|underline/.test(type.name))
        ? "+"
        : "";
  return state.doc.children
    .map(({ children }) => children.map((text) => sign(text) + text.text + sign(text)).join(""))
    .join("\n");
}

// After the display, each row gives the plain text on the clipboard, the marked text after pasting
// with and without the copy attribute, and what stays behind.
test.each([
  [
    "markup",
    "Paid without every cut.\nAda",
    "Paid without -any -+every +cut.\n-Signed -Ada",
    "Paid without -any -+every +cut.\n-Signed -Ada",
    "\n",
  ],
  [
    "final",
    "Paid without every cut.\nAda",
    "Paid without +every +cut.\nAda",
    "Paid without every cut.\nAda",
    "any Signed ",
  ],
  [
    "original",
    "Paid without any cut.\nSigned Ada",
    "Paid without any cut.\nSigned Ada",
    "Paid without any cut.\nSigned Ada",
    "every ",
  ],
] as const)(
  "with the display %s, only what is shown is cut, and nobody takes it for agreed text",
  async (display, plain, here, elsewhere, left) => {
    const opened = openEditor({ ...contract, review: { display } });
    const { editor } = opened;
    const types = new Map<string, string>();
    // ProseMirror writes a cut to the event's clipboardData; here each format lands in the map.
    // Unbound, set would lose that map.
    const clipboardData = { clearData() {}, setData: types.set.bind(types) };
    const cut = new Event("cut", { bubbles: true, cancelable: true });
    editor.commands.selectAll();
    await checkEdit(opened, () =>
      editor.view.dom.dispatchEvent(Object.assign(cut, { clipboardData })),
    );
    expect(types.get("text/plain")).toBe(plain);
    // textContent joins paragraphs without a break, hence "any Signed ". For markup, trimStart
    // makes "\n" empty: nothing may stay.
    expect(editor.state.doc.textContent).toBe(left.trimStart());

    const html = types.get("text/html")!;
    const pasted = (source: string, review: DocumentReview = {}) => {
      const other = openEditor({ ...documentOf(paragraph("x")), review }).editor;
      other.commands.selectAll();
      paste(other, source);
      return marked(other);
    };
    expect(pasted(html)).toBe(here);
    // Without its attribute, the HTML is treated as foreign. Only the row for final differs then:
    // "every " arrives as plain text.
    expect(pasted(html.replace("data-tamwick-copy", "data-elsewhere"))).toBe(elsewhere);
  },
);

test("a change that is pasted again is accepted by itself", async () => {
  const opened = openEditor(documentOf(paragraph("a", change("deletion", "b")), paragraph("c")));
  const { editor } = opened;
  const { dom } = editor.view.serializeForClipboard(editor.state.doc.slice(1, 3));
  editor.commands.setTextSelection(6);
  await checkEdit(opened, () => paste(editor, dom.innerHTML));
  // Accepting id 8 removes only the "b" after the first "a". The pasted "b" stays marked, so it
  // must have got another id.
  resolveTrackedChanges(editor, "accept", "deletion".length);
  expect(marked(editor)).toBe("a\nca-b-");
});

test("deleted words aren't pasted while changes are tracked, unless nothing else was copied", () => {
  const { editor } = openEditor({ ...contract, review: { enabled: true } });
  const copy = (from: number, to: number) =>
    editor.view.serializeForClipboard(editor.state.doc.slice(from, to)).dom.innerHTML;
  const pasted = (source: string) => {
    const other = openEditor({ ...documentOf(paragraph("x")), review: { enabled: true } }).editor;
    other.commands.setTextSelection(2);
    paste(other, source);
    return marked(other);
  };
  // "any " is dropped, and "every " merges with its neighbours into one insertion.
  expect(pasted(copy(1, 28))).toBe("x+Paid without every cut.+");
  // Here the deleted words are the whole copy, so they arrive, as an insertion.
  expect(pasted(copy(14, 18))).toBe("x+any +");
});
