// Lets no change through that would leave a document which can't be saved. What counts
// is the outcome, together with everything that other parts of the editor add to the
// change; it is refused as a whole, with the sentence of the broken rule. A read-only
// document doesn't change at all.

import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { validateRichDocument } from "../../../../documents/model/validate";
import { refuse } from "../edits/apply-change";
import { toModel } from "../model/to-model";

/** Thrown after a change was worked out and before it is shown. */
class Refusal extends Error {}

type GuardOptions = {
  report: (message: string) => void;
  /** The latest model: what the editor doesn't show counts for the limits too. */
  latestModel: () => RichDocument;
};

export const ModelGuard = Extension.create<GuardOptions>({
  name: "modelGuard",
  onBeforeCreate() {
    const { editor, options } = this;
    editor.on("beforeTransaction", ({ nextState }) => {
      if (nextState.doc !== editor.state.doc) checkOutcome(options.latestModel(), nextState.doc);
    });
  },
  dispatchTransaction({ transaction, next }) {
    if (transaction.docChanged && !this.editor.options.editable) return;
    try {
      next(transaction);
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure;
      refuse(failure.message, this.options.report);
    }
  },
});

function checkOutcome(latest: RichDocument, doc: Node): void {
  try {
    validateRichDocument(toModel(latest, doc));
  } catch (failure) {
    throw new Refusal((failure as Error).message);
  }
}
