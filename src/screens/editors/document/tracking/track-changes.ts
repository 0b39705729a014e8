// While a document's changes are tracked, every edit of its text is recorded in it and
// every other edit is refused. The steps of an edit decide, whatever made them: keys,
// an input method, a spelling correction, a drop or a command.

import { Extension } from "@tiptap/core";
import { isHistoryTransaction } from "@tiptap/pm/history";
import type { Node } from "@tiptap/pm/model";
import { Plugin, TextSelection, type Transaction } from "@tiptap/pm/state";
import { fixTablesKey } from "@tiptap/pm/tables";
import type { EditorView } from "@tiptap/pm/view";
import { refuse } from "../edits/apply-change";
import { reviewOf } from "../model/to-model";
import { tamwickTrackChanges } from "../review/review-settings";
import { behindHiddenText, editAtCursor, leaveHiddenText } from "./edit-at-cursor";
import { recordChanges } from "./record-changes";
import { textChanges } from "./text-changes";
import { trackingRefusal } from "./tracked-steps";

export const TamwickReview = Extension.create<{ report: (message: string) => void }>({
  name: "tamwickReview",
  // Ahead of the rules that change what is typed.
  priority: 1000,
  addProseMirrorPlugins() {
    return [trackChangesPlugin(this.options.report)];
  },
});

export function trackChangesPlugin(report: (message: string) => void): Plugin {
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
          if (isTracked(view.state.doc)) prepareComposition(view);
        },
      },
    },
  });
}

/** Of the toolkit's view, but not among its types. */
type ViewInternals = {
  domObserver: { flush(): void };
  input: { compositionID: number };
};

/**
 * Deleted text that came back next to the letters being composed would break the
 * composition. So what they replace is deleted before it begins, and the marks of its own
 * give the cursor a place outside the text around it.
 */
function prepareComposition(view: EditorView): void {
  const { domObserver, input } = view as unknown as ViewInternals;
  domObserver.flush(); // the selection may be a moment old
  const { selection, storedMarks, tr } = view.state;
  const { $from, $to, empty } = selection;
  const marks = storedMarks ?? (empty ? $from.marks() : $from.marksAcross($to)) ?? [];
  // The history joins edits of one composition, so that one undo takes back both. This is
  // the number that the next one will have.
  if (!empty) tr.deleteSelection().setMeta("composition", input.compositionID);
  view.dispatch(tr.setStoredMarks(marks));
  if (!view.state.selection.empty) {
    // It was refused, but the browser would still replace the selection. Without the
    // keyboard in the text, the composition ends.
    view.dom.blur();
    setTimeout(() => view.focus());
    return;
  }
  // The browser loses a composition right before hidden text.
  const $cursor = behindHiddenText(view.state);
  if ($cursor.pos === view.state.selection.from) return;
  view.dispatch(view.state.tr.setSelection(new TextSelection($cursor)).setStoredMarks(marks));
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
