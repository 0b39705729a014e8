// Footnotes and endnotes on the editing page, each with its live number. The page holds
// them in the order of the text, so numbers are counted there, and only after a change
// that made or removed a note.

import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { Plugin } from "@tiptap/pm/state";
import type { EditorView, NodeView } from "@tiptap/pm/view";
import { Endnote as PlainEndnote, Footnote as PlainFootnote } from "../schema/references";

type NoteKind = "footnote" | "endnote";

/** The views whose notes have to be counted again. */
const changed = new WeakSet<EditorView>();

class NoteView implements NodeView {
  readonly dom = document.createElement("sup");
  readonly #view: EditorView;

  constructor({ type, attrs }: Node, view: EditorView) {
    this.dom.className = "reference-note";
    this.dom.title = attrs.text;
    this.dom.dataset.note = type.name;
    this.#view = view;
    changed.add(view);
  }

  destroy() {
    changed.add(this.#view);
  }
}

const noteView = {
  addNodeView:
    () =>
    ({ node, view }: { node: Node; view: EditorView }) =>
      new NoteView(node, view),
};

export const Footnote = PlainFootnote.extend(noteView);
export const Endnote = PlainEndnote.extend(noteView);

export const NoteNumbers = Extension.create({
  name: "noteNumbers",
  addProseMirrorPlugins() {
    const plugin = new Plugin({
      view(view) {
        numberNotes(view);
        return { update: numberNotes };
      },
    });
    return [plugin];
  },
});

function numberNotes(view: EditorView): void {
  if (!changed.delete(view)) return;
  const counts = { footnote: 0, endnote: 0 };
  for (const note of view.dom.querySelectorAll<HTMLElement>("[data-note]")) {
    const kind = note.dataset.note as NoteKind;
    const number = (counts[kind] += 1);
    const label = kind === "endnote" ? `[${number}]` : `${number}`;
    if (note.textContent !== label) note.textContent = label;
  }
}
