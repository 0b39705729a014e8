import type { Mark } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import type { OpenDocument } from "../open-document";
import { clearBlocks } from "./clear-blocks";
import { edit } from "./edit";
import { formatText } from "./format-text";

/** These say what happened to the text, not how it looks. */
const keptMarks = new Set(["insertion", "deletion", "comment"]);

/** Leaves plain text in plain paragraphs, with its comments and tracked changes. */
export function clearFormatting(document: OpenDocument): void {
  edit(document)
    .first([({ tr }) => clearBlocks(tr), ({ commands }) => commands.clearNodes()])
    .command(({ tr }) => clearMarks(tr))
    .run();
}

function clearMarks(tr: Transaction): true {
  const kept = (marks: readonly Mark[]) => marks.filter(({ type }) => keptMarks.has(type.name));
  const { empty, $from } = tr.selection;
  if (empty) tr.setStoredMarks(kept(tr.storedMarks ?? $from.marks()));
  else formatText(tr, tr.selection, kept);
  return true;
}
