// Sync as others see it. The connection makes a client for its pairing, and lets it run one cycle
// after the other. What the parts of a cycle share is in `running-cycle.ts`.

import type { ConnectionSettings, SyncIssue, SyncRule } from "../../core/model/connection-view";
import type { FileStamp } from "../../core/files/read-regular-file";
import type { LocalSyncChange, RemoteAdoptions } from "../../core/services/workspace";
import type { HttpsClients } from "../connection/https-client";
import type { NetworkRoute } from "../connection/network-route";
import type { FolderMoveRequest, ServerFileRow } from "./server-rows";
import type { FolderHead } from "./sync-state";

/** What makes a pairing this one. */
export type SyncConfig = Pick<ConnectionSettings, "origin" | "remoteFolder"> & {
  /** The folder to sync: the workspace. */
  root: string;
  /** A secret: neither shown nor written anywhere but sealed. */
  token: string;
  /** What the pairing permits: only files, or also the libraries. */
  scope: "sync" | "zezavav";
  deviceId?: string | undefined;
  /** The file of the sync state. */
  statePath: string;
};

export type SyncOptions = HttpsClients & {
  /** The way to the server at this moment. */
  route: () => NetworkRoute;
  /** Whether a file, or one in this folder, is open in a tab: it stays where it is. */
  isOpen?: (filename: string) => boolean;
  // How a change that the server asks for reaches the workspace: through the file actions.
  localCaseRename?: RemoteAdoptions["adoptRemoteCasePath"];
  localCaseDirectoryRename?: RemoteAdoptions["adoptRemoteCaseDirectory"];
  localDirectoryMove?: RemoteAdoptions["adoptRemoteDirectoryMove"];
  localDirectoryCreate?: RemoteAdoptions["adoptRemoteDirectory"];
  localDirectoryRemove?: RemoteAdoptions["retireRemoteDirectory"];
  localFileMove?: RemoteAdoptions["adoptRemoteFileMove"];
  localRemove?: RemoteAdoptions["retireRemoteEntry"];
  /** Makes a file an earlier version of what comes to its place. Gives where its bytes are. */
  keepVersion?: (
    file: string,
    known: { sha256: string; bytes: number; stamp: FileStamp },
  ) => string;
};

export type CycleResult =
  | {
      paused?: false;
      /** How many files sync knows. */
      files: number;
      issues: SyncIssue[];
      folderSyncSupported?: boolean;
    }
  /** The server may not be reached now, and nothing was done. */
  | { paused: true; reason: string; files: number; issues: SyncIssue[] };

/** What the connection does with a client. There is one for each pairing. */
export interface ConnectedSync {
  readonly config: SyncConfig;
  readonly folderState: FolderHead | undefined;
  /** The move in `folderState`, in its canonical form. Nothing when it doesn't fit the rest. */
  pendingFolderMove(): FolderMoveRequest | undefined;
  /**
   * One runs at a time. With the signal, it ends as soon as it can stop, hashing and scanning
   * included: a file action, and the next cycle, wait for that. Once it has ended, nothing of it goes
   * on. A failure may carry the server's `status`.
   */
  cycle(chosen: readonly SyncRule[], signal: AbortSignal): Promise<CycleResult>;
  recordLocalOperation(change: LocalSyncChange, chosen: readonly SyncRule[]): void;
  /** Throws where a change that is about to be made could not be carried to the server. */
  assertFollows(change: LocalSyncChange, chosen: readonly SyncRule[]): void;
}

export type MakeSync = (config: SyncConfig, options: SyncOptions) => ConnectedSync;

/** A file as the scan found it. */
export type LocalEntry = {
  /** SHA-256 of the content. */
  hash: string;
  /** In bytes. */
  size: number;
};

/** Both sides as a cycle found them, by workspace path. Its steps keep them true. */
export type BothSides = {
  local: Map<string, LocalEntry>;
  remote: Map<string, ServerFileRow>;
};
