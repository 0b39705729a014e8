// The connection to the user's own server as the screens see it.

/** How one folder takes part in sync. The most specific path decides; the empty one stands for all. */
export type SyncRule = {
  /** Below the workspace, separated by "/". */
  path: string;
  mode: "two-way" | "move" | "off";
};

export type ConnectionSettings = {
  /** The server's https origin. Empty while there is no server. */
  origin: string;
  /** The server's address in the home network, or empty. */
  localAddress: string;
  networkPolicy: "home" | "any";
  /** The folder on the server that mirrors the workspace. */
  remoteFolder: string;
  /** The workspace folder on this computer. */
  workspace: string;
  selections: SyncRule[];
};

type SyncState =
  "local" | "unpaired" | "ready" | "syncing" | "current" | "paused" | "attention" | "locked";

export type SyncStatus = {
  state: SyncState;
  /** The sentence that the window shows. */
  message: string;
  /** The end of the last cycle in milliseconds since 1970. */
  lastSync: number | null;
  /** The files that the last cycle could not bring together. */
  issues?: SyncIssue[] | undefined;
};

export type SyncIssue = {
  /** Below the workspace. */
  path: string;
  error: string;
};

/** A folder move that was interrupted, or can't be verified. */
export type MoveRecoveryView =
  | { state: "attention"; message: string }
  | {
      state: "pending" | "paused";
      message: string;
      source: string;
      destination: string;
      fileCount: number;
      folderCount: number;
      /** The rules differ from those under which the move began. */
      selectionMismatch: boolean;
      /** Those rules; only where they differ. */
      originalSelections?: SyncRule[] | undefined;
    };

export type ConnectionView = ConnectionSettings & {
  /** Raised with each change of the connection. */
  generation: number;
  paired: boolean;
  /** The pairing reaches mail, photos, music and video, not only files. */
  libraryAccess: boolean;
  pendingMove: MoveRecoveryView | null;
  status: SyncStatus;
  /** The server can be reached in the home network. */
  homeAvailable: boolean;
};
