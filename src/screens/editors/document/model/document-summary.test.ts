// @vitest-environment jsdom
import { expect, test } from "vitest";
import { referenceItems } from "../../../../documents/model/references";
import { documentRevisions } from "../../../../documents/review/tracked-changes";
import { everything } from "../../../../documents/testing/documents";
import { type } from "../testing/check-edit";
import { openEditor, type OpenEditor } from "../testing/open-editor";
import { documentSummary } from "./document-summary";

/** The summary must say what a walk through the whole document would say. */
function checkSummary({ editor, model }: OpenEditor) {
  const { doc } = editor.state;
  const { revisions, words, places, ...items } = documentSummary(doc);
  expect(items).toEqual(referenceItems(model().doc));
  expect(revisions).toEqual(documentRevisions(model().doc));
  expect(words).toBe(editor.getText().match(/\S+/g)?.length ?? 0);
  for (const { pos, node } of places) expect(doc.nodeAt(pos)).toBe(node);
}

test("the summary keeps up with edits before and within what it lists", () => {
  const opened = openEditor({ ...everything, review: { ...everything.review, enabled: false } });
  const { editor } = opened;
  checkSummary(opened);
  for (const { pos, node } of documentSummary(editor.state.doc).places) {
    const here = documentSummary(editor.state.doc).places.find((place) => place.node === node);
    if (!here) continue; // its text has changed meanwhile
    editor.commands.setTextSelection(here.pos + 1);
    type(editor, `${pos} `);
    checkSummary(opened);
  }
  const [heading] = documentSummary(editor.state.doc).places;
  const note = editor.schema.nodes.footnote.create({ text: "now the first" });
  editor.view.dispatch(editor.state.tr.insert(heading.pos + 1, note));
  checkSummary(opened);
  expect(documentSummary(editor.state.doc).footnotes[0].text).toBe("now the first");
});
