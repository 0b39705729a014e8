// What older versions of the application noted in other ways, put into today's.

import { isRecord } from "../../core/model/is-record";
import { validBase } from "./file-base";
import type { SyncMemory } from "./sync-memory";
import type { FileBase } from "./sync-state";
import type { LocalEntry } from "./workspace-sync";

/** File actions stood in a table of their own, with what both sides had agreed on by then. */
type Receipt = { destination: string | null; base: FileBase; wasGone?: unknown };
/** An upload that nobody had confirmed stood among the files that both sides have. */
type OlderBase = FileBase & {
  sent?: LocalEntry;
  /** There was nothing but the upload: the id was its own. */
  isNew?: true;
};

/** Answers whether there was anything of that kind. */
export function takeOverOlder(memory: SyncMemory, receipts: ReadonlyMap<string, unknown>): boolean {
  const { files, sent } = memory;
  for (const [path, receipt] of receipts) {
    if (!isReceipt(receipt))
      throw new Error("Invalid local sync operation receipt. Your files are preserved.");
    const { destination, base, wasGone } = receipt;
    const known = files.get(path);
    // Any other told of a file that has left this place since.
    if (known?.id === base.id && known.revision === base.revision && known.hash === base.hash)
      memory.noteAway(path, { to: destination, ...(wasGone === true && { wasGone }) });
  }
  let isOlder = receipts.size > 0;
  for (const [path, { sent: upload, isNew, ...base }] of files as Map<string, OlderBase>) {
    if (!upload) continue;
    isOlder = true;
    sent.set(path, { ...upload, uploadId: base.id, away: base.away });
    if (isNew) files.delete(path);
    else files.set(path, base);
  }
  return isOlder;
}

function isReceipt(value: unknown): value is Receipt {
  if (!isRecord(value)) return false;
  const { destination, base } = value;
  return (destination === null || typeof destination === "string") && validBase(base);
}
