import { isWorkspacePath } from "../../core/model/workspace-path";
import { takeTurns } from "../turns";
import type { ServerFileRow } from "./server-rows";
import type { WorkspaceSync } from "./workspace-sync";

/** The server's files that take part in sync, by workspace path. Each can exist here. */
export async function remoteFiles(
  client: WorkspaceSync,
  rows: ServerFileRow[],
): Promise<Map<string, ServerFileRow>> {
  const files = new Map<string, ServerFileRow>();
  const spellings = new Set<string>();
  const turn = takeTurns(() => client.assertOpen());
  for (const row of rows) {
    await turn();
    const { path } = row;
    if (client.modeFor(path) === "off") continue;
    if (!isWorkspacePath(path)) throw new Error(`Unsafe or unsupported file name: ${path}`);
    const lower = path.toLowerCase();
    if (spellings.has(lower))
      throw new Error(`Resolve duplicate remote file names before syncing: ${path}`);
    spellings.add(lower);
    files.set(path, row);
  }
  return files;
}
