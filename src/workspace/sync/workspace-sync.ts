// The sync client as others see it. The connection starts, ends and replaces it; the
// folder passes work on what it knows and go through it to the server and to the disk.

import type { ConnectionSettings, SyncIssue, SyncRule } from "../../core/model/connection-view";
import type { Check, LocalSyncChange, RemoteAdoptions } from "../../core/services/workspace";
import type { HttpsClients } from "../connection/https-client";
import type { NetworkInterfaces } from "../connection/network-route";
import type { SyncMode } from "../sync-rules";
import type { FolderContext } from "./folders/folder-context";
import type { FolderMoveRequest, FolderRow, ServerFileRow } from "./server-rows";
import type { DirectoryProof, FileBase, FolderState, LocalOperationReceipt } from "./sync-state";

export type SyncConfig = ConnectionSettings & {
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
  /** The network interfaces of this moment. */
  interfaces: () => NetworkInterfaces;
  // How a change that the server asks for reaches the workspace: through the file actions.
  localCaseRename?: RemoteAdoptions["adoptRemoteCasePath"];
  localCaseDirectoryRename?: RemoteAdoptions["adoptRemoteCaseDirectory"];
  localDirectoryMove?: RemoteAdoptions["adoptRemoteDirectoryMove"];
  localDirectoryCreate?: RemoteAdoptions["adoptRemoteDirectory"];
  localDirectoryRemove?: RemoteAdoptions["retireRemoteDirectory"];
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

/** What the connection does with a client. */
export interface ConnectedSync {
  readonly config: SyncConfig;
  readonly selections: readonly SyncRule[];
  readonly folderState: FolderState | undefined;
  /** The move in `folderState`, in its canonical form. Throws when it doesn't fit the rest. */
  pendingFolderMove(): FolderMoveRequest | undefined;
  /** A second call joins the running cycle. A failure may carry the server's `status`. */
  cycle(): Promise<CycleResult>;
  /**
   * Ends the running cycle as soon as it can stop, hashing and scanning included: a file
   * action waits for that. What is closed stays so, but still notes local operations.
   */
  close(): void;
  recordLocalOperation(change: LocalSyncChange): void;
  /** Throws where a change that is about to be made could not be carried to the server. */
  assertFollows(change: LocalSyncChange): void;
}

/**
 * Makes the client of a pairing. The one before, which is closed, hands on what it found
 * out and what isn't on disk: hashes, files set aside and pauses. Otherwise a first scan
 * that file actions interrupt would never end.
 */
export type MakeSync = (
  config: SyncConfig,
  options: SyncOptions,
  before: ConnectedSync | null,
) => ConnectedSync;

/** A file as the scan found it. */
export type LocalEntry = {
  /** SHA-256 of the content. */
  hash: string;
  /** In bytes. */
  size: number;
};

/** What the parts of a cycle share. Tables have workspace paths as keys. */
export interface WorkspaceSync extends ConnectedSync {
  readonly options: SyncOptions;
  /** The real path of the workspace. */
  readonly root: string;
  state: Map<string, FileBase>;
  readonly moved: Map<string, FileBase>;
  localOperations: Map<string, LocalOperationReceipt>;
  folderState: FolderState | undefined;
  /** Writes all of the above in one step. */
  save(): void;

  modeFor(path: string, rules?: readonly SyncRule[]): SyncMode;
  /** Where a workspace path is on the server. */
  serverPath(path: string): string;
  /** Run before every change here, and again after every wait. */
  assertLocalCommit(): void;

  /** `route` begins below "/api/native". A refusal of the server carries its `status`. */
  request(route: string, options?: SyncRequest): Promise<Response>;
  /** All files in the workspace's folder on the server, by workspace path. */
  fileList(): Promise<ServerFileRow[]>;
  /** 1 when the latest list came from a server that knows folders. */
  serverFolderProtocol: 0 | 1;
  /** 2 when the latest complete list of folders came from one that moves them as a whole. */
  serverFolderMoveProtocol: 2 | null;
  /** That server's clock then. */
  serverFolderMoveServerTime: number | null;

  adoptRemoteCaseDirectory: RemoteAdoptions["adoptRemoteCaseDirectory"];
  adoptRemoteDirectoryMove: RemoteAdoptions["adoptRemoteDirectoryMove"];

  /** The workspace's folder on the server, which every request then names. */
  activeWorkspaceRoot: Pick<FolderRow, "id" | "path"> | undefined;
  /** The workspace folder, once it is proven to be the one of the saved state. */
  activeWorkspaceGeneration: DirectoryProof | undefined;
  folderContext: FolderContext | null;
  /** Run before every request that changes the server, while a folder move is sent. */
  folderGenerationCheck: Check | undefined;
}

export type SyncRequest = {
  method?: string;
  /** Sent as JSON. */
  body?: Record<string, unknown>;
  /** Sent as they are. */
  raw?: Uint8Array;
  headers?: Record<string, string>;
};
