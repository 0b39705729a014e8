import { isWorkspacePath } from "../../core/model/workspace-path";
import type { ServerFileRow } from "./server-rows";
import type { WorkspaceSync } from "./workspace-sync";

/** The server's files that take part in sync, by workspace path. Each can exist here. */
export function remoteFiles(
  client: WorkspaceSync,
  rows: ServerFileRow[],
): Map<string, ServerFileRow> {
  const files = new Map<string, ServerFileRow>();
  const spellings = new Set<string>();
  for (const row of rows) {
    if (client.modeFor(row.path) === "off") continue;
    if (!isWorkspacePath(row.path)) throw new Error(`Unsafe or unsupported file name: ${row.path}`);
    const lower = row.path.toLowerCase();
    if (spellings.has(lower)) throw new Error("Resolve duplicate remote file names before syncing");
    spellings.add(lower);
    files.set(row.path, row);
  }
  return files;
}
