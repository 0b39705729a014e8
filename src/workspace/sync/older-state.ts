// What older versions of the application noted in another way, put into today's.

import { isRecord } from "../../core/model/is-record";
import { validBase } from "./file-base";
import type { SyncMemory } from "./sync-memory";
import type { FileBase } from "./sync-state";

/** File actions stood in a table of their own, with what both sides had agreed on by then. */
type Receipt = { destination: string | null; base: FileBase; wasGone?: unknown };

export function takeOverReceipts(memory: SyncMemory, receipts: ReadonlyMap<string, unknown>): void {
  for (const [path, receipt] of receipts) {
    if (!isReceipt(receipt)) continue;
    const { destination, base, wasGone } = receipt;
    const known = memory.files.get(path);
    // Any other told of a file that has left this place since.
    if (known?.id === base.id && known.revision === base.revision && known.hash === base.hash)
      memory.noteAway(path, { to: destination, ...(wasGone === true && { wasGone }) });
  }
}

function isReceipt(value: unknown): value is Receipt {
  if (!isRecord(value)) return false;
  const { destination, base } = value;
  return (destination === null || typeof destination === "string") && validBase(base);
}
