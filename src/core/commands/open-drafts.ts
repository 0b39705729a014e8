// New files that the application made itself, from a PDF or by merging letters. They
// exist nowhere else, so each has its recovery draft from the first moment.

import type { DocumentModel } from "../model/document-model";
import type { DocumentView } from "../model/document-session";
import type { DocumentStore } from "../store/document-store";

type NewDraft = {
  model: DocumentModel;
  name: string;
  /** Shown above the file. */
  notice?: string;
  sourcePath?: string;
  copySources?: readonly string[];
};

/** Opens all of them or, when one can't be drafted, none. */
export function openDrafts(store: DocumentStore, drafts: readonly NewDraft[]): DocumentView[] {
  const opened: string[] = [];
  try {
    for (const { model, name, notice, ...sources } of drafts) {
      const { id } = store.createFromModel(model, name, sources);
      opened.push(id);
      store.session(id).reason = notice;
      store.draft(id, model);
    }
  } catch (error) {
    for (const id of opened) store.close(id, { discardChanges: true });
    throw error;
  }
  return opened.map((id) => store.view(store.session(id)));
}
