// @vitest-environment jsdom
import { TextSelection } from "@tiptap/pm/state";
import fc from "fast-check";
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import {
  cell,
  documentOf,
  heading,
  item,
  paragraph,
  row,
  styled,
  text,
} from "../../../../documents/testing/documents";
import { openEditor } from "../testing/open-editor";
import { clearFormatting } from "./clear-formatting";

const list = (...content: ReturnType<typeof item>[]): BlockNode => ({
  type: "bulletList",
  content,
});
const inner: BlockNode = {
  type: "orderedList",
  attrs: { start: 3 },
  content: [item(paragraph("c")), item(paragraph("d"))],
};
const model = documentOf(
  heading(1, "a"),
  list(item(paragraph("b")), item(paragraph(text("e", { type: "bold" }))), item(paragraph(""))),
  styled({ textAlign: "center" }, text("f")),
  { type: "blockquote", content: [paragraph("g"), heading(2, "h"), list(item(paragraph("i")))] },
  { type: "table", content: [row(cell("j"), { type: "tableCell", content: [inner] })] },
  { type: "horizontalRule" },
  paragraph("k"),
);

test("program text becomes a paragraph with the same lines", () => {
  const { editor } = openEditor(documentOf({ type: "codeBlock", content: [text("a\nb")] }));
  clearFormatting({ editor } as never);
  expect(`${editor.state.doc}`).toBe('doc(paragraph("a", hardBreak, "b"))');
});

test("blocks are cleared as by the toolkit's own command", () => {
  const [theirs, ours] = [openEditor(model).editor, openEditor(model).editor];
  const docs = new Map([theirs, ours].map((editor) => [editor, editor.state.doc]));
  const place = fc.integer({ min: 0, max: theirs.state.doc.content.size });
  fc.assert(
    fc.property(place, place, (from, to) => {
      for (const [{ view, state }, doc] of docs) {
        const tr = state.tr.replaceWith(0, state.doc.content.size, doc.content);
        const selection = TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to));
        view.dispatch(tr.setSelection(selection));
      }
      theirs.chain().clearNodes().unsetAllMarks().run();
      clearFormatting({ editor: ours } as never);
      expect(`${ours.state.doc}`).toEqual(`${theirs.state.doc}`);
      expect(ours.state.doc.toJSON()).toEqual(theirs.state.doc.toJSON());
      expect(ours.state.selection.toJSON()).toEqual(theirs.state.selection.toJSON());
    }),
  );
});

test.each([
  ["b", 'paragraph("b"), orderedList(listItem(paragraph("c")), listItem(paragraph("d"))), '],
  [
    "c",
    'bulletList(listItem(paragraph("b"))), paragraph("c"), orderedList(listItem(paragraph("d"))), ',
  ],
  [
    "d",
    'bulletList(listItem(paragraph("b"), orderedList(listItem(paragraph("c"))))), paragraph("d"), ',
  ],
])("the list around “%s” keeps the others, each with its text", (letter, after) => {
  const { editor } = openEditor(
    documentOf(list(item(paragraph("b"), inner), item(paragraph("e")))),
  );
  editor.state.doc.descendants((node, pos) => {
    if (node.text === letter) editor.commands.setTextSelection(pos + 1);
  });
  clearFormatting({ editor } as never);
  expect(`${editor.state.doc}`).toBe(`doc(${after}bulletList(listItem(paragraph("e"))))`);
  expect(editor.state.selection.$head.parent.textContent).toBe(letter);
});
