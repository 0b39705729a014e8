import type { Transaction } from "@tiptap/pm/state";
import type { OpenDocument } from "../open-document";
import { edit } from "./edit";

/** These say what happened to the text, not how it looks. */
const keptMarks = new Set(["insertion", "deletion", "comment"]);

/** Leaves plain text in plain paragraphs, with its comments and tracked changes. */
export function clearFormatting(document: OpenDocument): void {
  edit(document)
    .command(({ tr }) => clearMarks(tr))
    .clearNodes()
    .run();
}

function clearMarks(tr: Transaction): true {
  const { empty, $from, ranges } = tr.selection;
  const cleared = Object.values(tr.doc.type.schema.marks).filter(
    ({ name }) => !keptMarks.has(name),
  );
  for (const { $from, $to } of ranges)
    for (const type of cleared) tr.removeMark($from.pos, $to.pos, type);
  if (empty) {
    const marks = tr.storedMarks ?? $from.marks();
    tr.setStoredMarks(marks.filter((mark) => keptMarks.has(mark.type.name)));
  }
  return true;
}
