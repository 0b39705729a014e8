// While a document's changes are tracked, every edit of its text is recorded in it and
// every other edit is refused. The steps of an edit decide, whatever made them: keys,
// an input method, a spelling correction, a drop or a command.

import { Extension } from "@tiptap/core";
import { isHistoryTransaction } from "@tiptap/pm/history";
import type { Node } from "@tiptap/pm/model";
import { Plugin, type Transaction } from "@tiptap/pm/state";
import { fixTablesKey } from "@tiptap/pm/tables";
import { refuse } from "../edits/apply-change";
import { reviewOf, tamwickTrackChanges } from "../model/review";
import { editAtCursor } from "./edit-at-cursor";
import { leaveHiddenText, selectShownText } from "./hidden-text";
import { prepareComposition } from "./prepare-composition";
import { recordChanges } from "./record-changes";
import { textChanges } from "./text-changes";
import { trackingRefusal } from "./tracked-steps";

export const TamwickReview = Extension.create<{ report: (message: string) => void }>({
  name: "tamwickReview",
  // Ahead of the rules that change what is typed.
  priority: 1000,
  addProseMirrorPlugins() {
    return [
      trackChangesPlugin(this.options.report),
      new Plugin({ appendTransaction: selectShownText }),
    ];
  },
});

function trackChangesPlugin(report: (message: string) => void): Plugin {
  let deletesForwards = false;
  return new Plugin({
    key: tamwickTrackChanges,

    filterTransaction(edit, { doc }) {
      if (!isRecorded(edit) || !isTracked(doc)) return true;
      const sentence = trackingRefusal(edit);
      if (sentence) refuse(sentence, report);
      return !sentence;
    },

    appendTransaction(edits, before, state) {
      if (!isTracked(before.doc) || !isTracked(state.doc)) return null;
      const changes = textChanges(edits, isRecorded);
      if (changes.length === 0) return null;
      const composed = edits.some((edit) => edit.getMeta("composition") !== undefined);
      return recordChanges(state, changes, { composed, forwards: deletesForwards });
    },

    props: {
      // A rule that makes a list of "- " could only be refused, and the text with it.
      handleTextInput(view, _from, _to, _text, plainInput) {
        if (!isTracked(view.state.doc)) return false;
        view.dispatch(plainInput());
        return true;
      },
      handleDOMEvents: {
        keydown(view, { key }) {
          deletesForwards = key === "Delete";
          leaveHiddenText(view);
        },
        beforeinput: editAtCursor,
        compositionstart(view) {
          const { doc, selection } = view.state;
          if (isTracked(doc) || !selection.empty) prepareComposition(view);
        },
      },
    },
  });
}

function isTracked(doc: Node): boolean {
  return reviewOf(doc).enabled;
}

/** Undo and redo bring their own records, and repairs of tables are no edit. */
function isRecorded(edit: Transaction): boolean {
  return (
    edit.docChanged &&
    !edit.getMeta(tamwickTrackChanges) &&
    !isHistoryTransaction(edit) &&
    !edit.getMeta("preventUpdate") &&
    !edit.getMeta(fixTablesKey)
  );
}
