// Undo takes back typing as a whole, and everything else step by step. By itself, the toolkit
// joins whatever is done in one place within half a second: to undo a hasty "Align center"
// would take the last words with it.

import { Extension } from "@tiptap/core";
import { closeHistory } from "@tiptap/pm/history";
import type { Transaction } from "@tiptap/pm/state";
import { ReplaceStep } from "@tiptap/pm/transform";

export const UndoSteps = Extension.create<object, { wasTyping: boolean }>({
  name: "undoSteps",
  addStorage: () => ({ wasTyping: true }),
  dispatchTransaction({ transaction, next }) {
    if (transaction.docChanged && transaction.getMeta("addToHistory") !== false) {
      const isTyping = isTyped(transaction);
      if (!isTyping || !this.storage.wasTyping) closeHistory(transaction);
      this.storage.wasTyping = isTyping;
    }
    next(transaction);
  },
});

/** What came by paste, cut, drop or a command says so. Input methods type, whatever they replace. */
function isTyped(edit: Transaction): boolean {
  if (edit.getMeta("composition") !== undefined) return true;
  return !edit.getMeta("uiEvent") && edit.steps.every((step) => step instanceof ReplaceStep);
}
