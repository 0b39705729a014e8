// Puts notes and citations into the text, and changes the references that are there.

import type { Node } from "@tiptap/pm/model";
import { Selection, type EditorState, type Transaction } from "@tiptap/pm/state";
import type { CitationAttributes, RichDocument } from "../../../../documents/model/rich-document";
import { applyFromDialog } from "../dialogs/apply-from-dialog";
import { refuse } from "../edits/apply-change";
import { setAttributes } from "../edits/set-attributes";
import { documentSummary, type Place } from "../model/document-summary";
import { toModel } from "../model/to-model";
import type { OpenDocument } from "../open-document";
import { sourceKey } from "./source-key";

type Reference =
  | { type: "footnote" | "endnote"; attrs: { text: string } }
  | { type: "citation"; attrs: CitationAttributes }
  | { type: "tableOfContents"; attrs: { levels: number } };

/**
 * Without an `edited` reference it makes a new one at the selection. A citation for a
 * bibliography comes before it. Gives the sentence when the change was refused.
 */
export function applyReference(
  document: OpenDocument,
  reference: Reference,
  edited?: Place,
): string | undefined {
  const { state, view } = document.editor;
  return applyFromDialog(document, () => {
    if (edited && !isThere(state.doc, edited))
      return refuse(
        "The reference changed. Close this dialog and reopen it.",
        document.props.report,
      );
    return view.dispatch(change(state, reference, edited));
  });
}

/** The document as if the reference had been applied. */
export function withReference(
  { editor, model }: OpenDocument,
  reference: Reference,
  edited?: Place,
): RichDocument {
  return toModel(model, change(editor.state, reference, edited).doc);
}

function isThere(doc: Node, { pos, node }: Place): boolean {
  return pos < doc.content.size && doc.nodeAt(pos) === node;
}

function change(state: EditorState, reference: Reference, edited?: Place): Transaction {
  const { doc, schema, tr } = state;
  const isCitation = reference.type === "citation";
  const attrs = isCitation ? withKey(reference.attrs, doc, edited) : reference.attrs;
  const create = () => schema.nodes[reference.type]!.create(attrs);

  if (!edited) return insertNote(state, create());
  if (isCitation && edited.node.type.name === "bibliography")
    return tr.insert(edited.pos, schema.nodes.paragraph!.create(null, create()));
  const places = isCitation ? citationsOf(doc, edited.node.attrs.key) : [edited];
  for (const { pos } of places) setAttributes(tr, pos, attrs);
  return tr;
}

/** Behind the selected text, which stays. In program text no note can stand: behind it. */
function insertNote({ selection, storedMarks, tr }: EditorState, note: Node): Transaction {
  const { $to } = selection;
  const { parent } = $to;
  const isHeld = parent.canReplaceWith($to.index(), $to.index(), note.type);
  const pos = parent.isTextblock && !isHeld ? $to.after() : $to.pos;
  tr.insert(pos, note.mark(storedMarks ?? $to.marks()));
  return tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(pos)), -1)).scrollIntoView();
}

// ── Citations ────────────────────────────────────────────────────────────────

/** All of one source. They always say the same. */
function citationsOf(doc: Node, key: string): Place[] {
  return documentSummary(doc).places.filter(
    ({ node }) => node.type.name === "citation" && node.attrs.key === key,
  );
}

/** A source that others cite too takes their key, or it would be listed twice. */
function withKey(source: CitationAttributes, doc: Node, edited?: Place): CitationAttributes {
  const others = documentSummary(doc).citations.filter(({ key }) => key !== edited?.node.attrs.key);
  return { ...source, key: sourceKey(source, others) };
}
