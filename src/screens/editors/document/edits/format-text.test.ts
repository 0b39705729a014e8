// @vitest-environment jsdom
import { commands } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
import fc from "fast-check";
import { expect, test } from "vitest";
import { documentOf, paragraph, text } from "../../../../documents/testing/documents";
import { openEditor } from "../testing/open-editor";

const style = { type: "textStyle" as const, attrs: { fontFamily: "Georgia", fontSize: "9pt" } };
const sub = { type: "subscript" as const };
const note = { type: "footnote" as const, attrs: { text: "Why?" } };
const lines = Array.from({ length: 20 }, () => paragraph(text("ab"), text("cd", style), note));
const model = documentOf(...lines, paragraph(""), paragraph(text("ef", sub), text("g", style)));

test("marks of many paragraphs come and go as by the toolkit's own commands", () => {
  const [theirs, ours] = [openEditor(model).editor, openEditor(model).editor];
  const place = fc.integer({ min: 0, max: theirs.state.doc.content.size });
  const mark = fc.constantFrom("bold", "subscript", "textStyle");
  const { setMark, unsetMark } = commands;
  fc.assert(
    fc.property(place, place, mark, fc.boolean(), (from, to, name, isSet) => {
      const attributes = name === "textStyle" ? { fontSize: "20pt" } : {};
      for (const { view, state } of [theirs, ours]) {
        const { doc, tr } = state;
        view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(from), doc.resolve(to))));
      }
      theirs.commands.command((isSet ? setMark(name, attributes) : unsetMark(name)) as never);
      if (isSet) ours.commands.setMark(name, attributes);
      else ours.commands.unsetMark(name);
      for (const part of ["doc", "selection"] as const)
        expect(withoutLooks(ours.state[part])).toEqual(withoutLooks(theirs.state[part]));
    }),
  );
  while (ours.can().undo()) ours.commands.undo();
  expect(ours.state.doc.toJSON()).toEqual(openEditor(model).editor.state.doc.toJSON());
});

/** The toolkit's commands leave the font of lines without text. */
function withoutLooks(part: unknown): unknown {
  const text = JSON.stringify(part, (name, value) => (name === "emptyLook" ? null : value));
  return JSON.parse(text);
}
