// What can be done with files and folders, and what the window says about it.

import type { WorkspaceActionRequest } from "../../../core/model/workspace-files";

export type FileAction = WorkspaceActionRequest["kind"];

export const fileActions: Record<FileAction, { title: string; done: string }> = {
  mkdir: { title: "New folder", done: "Folder created." },
  rename: { title: "Rename", done: "Local file location updated." },
  copy: { title: "Copy saved files", done: "Saved file contents copied." },
  move: { title: "Move", done: "Local file location updated." },
  trash: { title: "Move to Tamwick Trash", done: "Moved to Tamwick Trash." },
  restore: { title: "Restore from Trash", done: "Restored to local files." },
};
