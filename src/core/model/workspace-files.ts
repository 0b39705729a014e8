// The files of the workspace folder as the files panel lists and moves them.
// Paths lie below the workspace and are separated by "/".

export type FolderEntry = {
  name: string;
  path: string;
  directory: boolean;
  /** In bytes; 0 for folders. */
  size: number;
};

export type WorkspaceListRequest = {
  path?: string;
  /** The `next` of the page before. */
  cursor?: string | null;
  limit?: number;
};

export type WorkspaceEntry = {
  id: string;
  name: string;
  /** `null` where nothing can be done with the entry here; `reason` says why. */
  path: string | null;
  directory: boolean;
  size: number;
  supported: boolean;
  reason: string;
  /** Proves to a later action that the entry is still the one listed. */
  selection: string | null;
  /** One of the workspace's own folders. */
  managed: boolean;
};

export type WorkspaceListing = {
  path: string;
  items: WorkspaceEntry[];
  total: number;
  offset: number;
  next: string | null;
  snapshot: string;
};

export type WorkspaceActionRequest = {
  kind: "rename" | "move" | "trash" | "restore" | "copy" | "mkdir";
  source?: string;
  selection?: string | null;
  folder?: string;
  name?: string;
  trashId?: string;
  /** The id of an earlier version of the file, to copy that one. */
  version?: string;
};

export type WorkspaceActionResult = { path: string | null; trashed: boolean; id: string };

export type TrashEntry = {
  id: string;
  name: string;
  original: string;
  directory: boolean;
  /** Milliseconds since 1970. */
  created: number;
  incomplete: boolean;
};

export type TrashList = {
  /** Newest first. */
  items: TrashEntry[];
  /** The ids of interrupted actions that need attention. */
  issues: string[];
};
