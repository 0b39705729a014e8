// @vitest-environment jsdom
import { TextSelection } from "@tiptap/pm/state";
import fc from "fast-check";
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { documentOf, heading, paragraph } from "../../../../documents/testing/documents";
import "../testing/no-layout";
import { openEditor } from "../testing/open-editor";
import { toggleList } from "./toggle-list";

const item = (...content: BlockNode[]) => ({ type: "listItem" as const, content });
const inner: BlockNode = { type: "bulletList", content: [item(paragraph("c"))] };
const model = documentOf(
  paragraph("a"),
  { type: "bulletList", content: [item(paragraph("b"), inner), item(paragraph("d"))] },
  paragraph(""),
  heading(1, "e"),
  { type: "orderedList", content: ["f", "", "g"].map((text) => item(paragraph(text))) },
);

test("lists of many paragraphs become and end as the toolkit's own do", () => {
  const [theirs, ours] = [openEditor(model), openEditor(model)];
  const docs = new Map([theirs, ours].map(({ editor }) => [editor, editor.state.doc]));
  const place = fc.integer({ min: 0, max: theirs.editor.state.doc.content.size });
  fc.assert(
    fc.property(place, place, fc.boolean(), (from, to, isNumbered) => {
      for (const [{ view, state }, doc] of docs) {
        const tr = state.tr.replaceWith(0, state.doc.content.size, doc.content);
        const selection = TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to));
        view.dispatch(tr.setSelection(selection));
      }
      if (isNumbered) theirs.editor.commands.toggleOrderedList();
      else theirs.editor.commands.toggleBulletList();
      toggleList(ours as never, isNumbered ? "orderedList" : "bulletList");
      const [expected, state] = [theirs.editor.state, ours.editor.state];
      expect(state.doc.toJSON()).toEqual(expected.doc.toJSON());
      expect(state.selection.toJSON()).toEqual(expected.selection.toJSON());
    }),
  );
});
