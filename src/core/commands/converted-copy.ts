// How an export runs: the user is told what the format leaves out, the copy is made,
// and only then a place for it is chosen. Nothing is written before that.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import type { ExportFormat } from "../model/export-formats";
import { chooseTarget, type TargetChoice } from "./choose-target";

type CopyExport = {
  /** Of the save dialog. */
  title: string;
  /** Of the workspace, where the copy is proposed. */
  folder: string;
  write: () => Uint8Array | Promise<Uint8Array>;
};

/** Nothing when the user cancelled. */
export async function exportCopy(
  zezavav: Zezavav,
  id: string,
  format: ExportFormat,
  { title, folder, write }: CopyExport,
): Promise<{ path: string } | null> {
  if (!(await confirmExport(zezavav, format))) return null;
  return writeCopy(zezavav, id, await write(), {
    title,
    path: proposedCopy(zezavav, id, folder, format.extension),
    filter: format,
    refusal: `Use .${format.extension} for this export.`,
  });
}

async function confirmExport(
  { shell, window }: Zezavav,
  { name, detail }: ExportFormat,
): Promise<boolean> {
  const answer = await shell.dialogs.ask({
    title: `Export ${name}`,
    message: "Create a converted copy?",
    detail,
    buttons: ["Export copy", "Cancel"],
    defaultButton: 1,
    cancelButton: 1,
    window,
  });
  return answer === 0;
}

/** Never over the open file or one that it came from. What stood there is kept as a version. */
export async function writeCopy(
  zezavav: Zezavav,
  id: string,
  bytes: Uint8Array,
  choice: TargetChoice,
): Promise<{ path: string } | null> {
  const target = await chooseTarget(zezavav, choice);
  if (!target) return null;
  zezavav.store.assertSeparateCopy(id, target);
  return zezavav.store.commitCopy(target, bytes);
}

/** The session's name with another extension, in a folder of the workspace. */
export function proposedCopy(
  { store }: Zezavav,
  id: string,
  folder: string,
  extension: string,
): string {
  const name = store.session(id).name.replace(/\.[^.]*$/, "");
  return path.join(store.workspace, folder, `${name}.${extension}`);
}
