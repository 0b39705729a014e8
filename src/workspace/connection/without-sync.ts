// Stands in for file sync where this version has none: the pairing works, and the window
// says what is missing.

import { notAvailable } from "../../core/model/not-available";
import type { MakeSync } from "../sync/workspace-sync";

export const withoutSync: MakeSync = (config) => ({
  config,
  selections: config.selections,
  folderState: undefined,
  pendingFolderMove: () => undefined,
  cycle: async () => ({ paused: true, reason: notAvailable("File sync"), files: 0, issues: [] }),
  close() {},
  recordLocalOperation() {},
  assertFollows() {},
});
