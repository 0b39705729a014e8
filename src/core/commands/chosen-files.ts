// Files that the user picked for a command: looked at first, and read only as long
// as they are still what was looked at.

import { lstatSync, type Stats } from "node:fs";
import type { FileFilter } from "../../shell/shell";
import type { Zezavav } from "../app/zezavav";

/** The status of a regular file, or the sentence that refuses it. Links are refused. */
export function examineFile(file: string, maxBytes: number, refusal: string): Stats {
  const status = lstatSync(file, { throwIfNoEntry: false });
  if (!status?.isFile() || status.size > maxBytes) throw new Error(refusal);
  return status;
}

export async function chooseFile(
  { shell, window }: Zezavav,
  title: string,
  filter: FileFilter,
  folder?: string,
): Promise<string | undefined> {
  const files = await shell.dialogs.chooseFiles({
    title,
    ...(folder && { folder }),
    filters: [filter],
    window,
  });
  return files?.[0];
}

/** Nothing when the user cancelled. */
export async function chooseFiles(
  { shell, window }: Zezavav,
  title: string,
  filter?: FileFilter,
): Promise<string[] | undefined> {
  const files = await shell.dialogs.chooseFiles({
    title,
    several: true,
    ...(filter && { filters: [filter] }),
    window,
  });
  return files?.length ? files : undefined;
}
