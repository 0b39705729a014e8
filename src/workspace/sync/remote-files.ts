import { isWorkspacePath } from "../../core/model/workspace-path";
import { modeFor } from "../sync-rules";
import { takeTurns } from "../turns";
import { Spellings } from "./spellings";
import type { ServerFileRow } from "./server-rows";
import type { RunningCycle } from "./running-cycle";
import type { BothSides } from "./workspace-sync";

/**
 * The server's files that take part in sync, by workspace path. Those that can't exist here wait.
 */
export async function remoteFiles(
  cycle: RunningCycle,
  rows: ServerFileRow[],
): Promise<Map<string, ServerFileRow>> {
  const files = new Map<string, ServerFileRow>();
  const spellings = new Spellings(
    cycle.memory.files,
    cycle.waiting,
    "Resolve duplicate remote file names before syncing.",
  );
  const turn = takeTurns(() => cycle.assertOpen());
  for (const row of rows) {
    await turn();
    const { path } = row;
    if (modeFor(path, cycle.selections) === "off") continue;
    if (!isWorkspacePath(path))
      cycle.waiting.addInDoubt(
        path,
        `Unsafe or unsupported file name: ${path}. Rename it on the server, and it is synced.`,
      );
    else spellings.takes(path);
    files.set(path, row);
  }
  return files;
}

/** Finds a file of the server by its id. Nearly all are still at the path where both sides had them. */
export function finder({
  remote,
}: Pick<BothSides, "remote">): (id: string, path: string) => ServerFileRow | undefined {
  let rows: Map<string, ServerFileRow> | undefined;
  return (id, path) => {
    const there = remote.get(path);
    if (there?.id === id) return there;
    rows ??= new Map([...remote.values()].map((row) => [row.id, row]));
    return rows.get(id);
  };
}

/** For when the server has changed in the middle of a cycle. */
export async function listFilesAnew(cycle: RunningCycle, sides: BothSides): Promise<void> {
  const files = await remoteFiles(cycle, await cycle.fileList());
  cycle.assertLocalCommit();
  sides.remote.clear();
  for (const [path, row] of files) sides.remote.set(path, row);
}
