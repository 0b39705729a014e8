// Undo takes back typing as a whole, and everything else step by step. What replaces selected
// text begins anew. By itself, the toolkit joins whatever is done in one place within half a
// second: to undo a hasty "Align center" would take the last words with it.

import { Extension } from "@tiptap/core";
import { closeHistory } from "@tiptap/pm/history";
import type { Transaction } from "@tiptap/pm/state";
import { ReplaceStep } from "@tiptap/pm/transform";

export const UndoSteps = Extension.create<object, { wasTyping: boolean }>({
  name: "undoSteps",
  addStorage: () => ({ wasTyping: true }),
  dispatchTransaction({ transaction, next }) {
    if (transaction.docChanged && transaction.getMeta("addToHistory") !== false) {
      const replaces = !this.editor.state.selection.empty && transaction.selection.empty;
      const isTyping = isTyped(transaction, replaces);
      if (replaces || !isTyping || !this.storage.wasTyping) closeHistory(transaction);
      this.storage.wasTyping = isTyping;
    }
    next(transaction);
  },
});

/**
 * What came by paste, cut, drop or a command says so. Only typing and deleting leave nothing
 * selected where something was, and may move up the rest of a list item or cell.
 */
function isTyped(edit: Transaction, replaces: boolean): boolean {
  if (edit.getMeta("uiEvent")) return false;
  return replaces || edit.steps.every((step) => step instanceof ReplaceStep);
}
