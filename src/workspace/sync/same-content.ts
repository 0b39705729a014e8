import { createHash } from "node:crypto";
import { hasStatus } from "../../core/model/fail";
import { requestRevision, staysOnServer } from "./download";
import type { ServerFileRow } from "./server-rows";
import { isTimeout } from "./sync-requests";
import type { RunningCycle } from "./running-cycle";
import type { LocalEntry } from "./workspace-sync";

/**
 * Whether the server's file has the very content that is or was at `path` here. Films are known by
 * their size. Where the server doesn't say it, gives nothing, and both places wait.
 */
export async function isSameContent(
  cycle: RunningCycle,
  row: ServerFileRow,
  { path, hash, size }: LocalEntry & { path: string },
): Promise<boolean | undefined> {
  if (row.size !== undefined && row.size !== size) return false;
  if (staysOnServer(row.path)) return row.size === size;
  try {
    const answer = await requestRevision(cycle, row, row.path);
    const bytes = createHash("sha256");
    for await (const piece of answer.body ?? []) bytes.update(piece);
    return bytes.digest("hex") === hash;
  } catch (error) {
    if (!hasStatus(error) && !isTimeout(error)) throw error;
    cycle.waiting.addInDoubt(path, error, [row.path]);
    return undefined;
  }
}
