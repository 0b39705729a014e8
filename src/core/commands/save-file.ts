// Saving an open file, asked for by a command or by the close of the window.

import path from "node:path";
import { broadcast } from "../app/status";
import type { Zezavav } from "../app/zezavav";
import { kindSuffix, type DocumentModel } from "../model/document-model";
import type { DocumentView } from "../model/document-session";
import { chooseTarget } from "./choose-target";
import { moveTypedMacros } from "./typed-macros";

/** One save of a file at a time. Nothing when the user cancelled. */
export function saveFile(
  zezavav: Zezavav,
  id: string,
  model: DocumentModel,
  { saveAs = false } = {},
): Promise<DocumentView | null> {
  return asSaveJob(
    zezavav,
    id,
    "This file is already being saved. Your latest edits remain open.",
    () => nativeSave(zezavav, id, model, saveAs),
  );
}

/** Runs a job as the save of its file. A second one is refused, not queued. */
export async function asSaveJob<Result>(
  { saveJobs }: Zezavav,
  id: string,
  refusal: string,
  job: () => Promise<Result>,
): Promise<Result> {
  if (saveJobs.has(id)) throw new Error(refusal);
  const running = job();
  saveJobs.set(id, running);
  try {
    return await running;
  } finally {
    saveJobs.delete(id);
  }
}

async function nativeSave(
  zezavav: Zezavav,
  id: string,
  model: DocumentModel,
  saveAs: boolean,
): Promise<DocumentView | null> {
  const { store } = zezavav;
  const session = store.session(id);
  const isChosen = saveAs || !session.path;
  const target = isChosen ? await askForTarget() : session.path;
  if (!target) return null;
  const before = { ...session };
  const view = await store.save(id, model, target, { allowReplace: isChosen });
  moveTypedMacros(store, before, session);
  broadcast(zezavav);
  return view;

  function askForTarget() {
    // The dialog would build a folder anew that was renamed, or is gone with its drive.
    const isInPlace = session.path && !store.hasLostFolder(session);
    const extension = (session.extension ?? kindSuffix(model.kind)).slice(1);
    return chooseTarget(zezavav, {
      title: model.kind === "workbook" ? "Save spreadsheet" : "Save document",
      path: isInPlace ? session.path! : path.join(store.workspace, kindFolder(model), session.name),
      filter: { name: `${extension.toUpperCase()} file`, extension },
    });
  }
}

/** The folder of the workspace where files of this kind are proposed. */
export function kindFolder({ kind }: Pick<DocumentModel, "kind">): string {
  return kind === "workbook" ? "Spreadsheets" : "Documents";
}
