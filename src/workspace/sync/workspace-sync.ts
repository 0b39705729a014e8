// Sync as others see it. The connection makes a client for its pairing, and lets it run one cycle
// after the other. The parts of a cycle work on what that knows, and go through it to the server and
// to the disk.

import type {
  ConnectionSettings,
  SyncIssue,
  SyncNews,
  SyncRule,
} from "../../core/model/connection-view";
import type { FileStamp } from "../../core/files/read-regular-file";
import type { LocalSyncChange, RemoteAdoptions } from "../../core/services/workspace";
import type { HttpsClients } from "../connection/https-client";
import type { NetworkRoute } from "../connection/network-route";
import type { RuleBook } from "../rule-book";
import type { SyncMode } from "../sync-rules";
import type { HashedFile } from "./hashed-file";
import type { FolderMoveRequest, FolderRow, ServerFileRow } from "./server-rows";
import type { SetAside } from "./set-aside";
import type { SyncMemory } from "./sync-memory";
import type { DirectoryProof, FolderHead } from "./sync-state";
import type { WaitingPlaces } from "./waiting-places";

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
  /**
   * Throws when another program has just moved something away from its sync rules, or to the path
   * of a file that is about to be sent.
   */
  assertRulesHold?: (sent?: string) => void;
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

/** What sync did that people want to know. */
export type CycleResult = { news?: SyncNews[] } & (
  | {
      paused?: false;
      /** How many files sync knows. */
      files: number;
      issues: SyncIssue[];
      folderSyncSupported?: boolean;
    }
  /** The server may not be reached now, and nothing was done. */
  | { paused: true; reason: string; files: number; issues: SyncIssue[] }
);

/** The rules of one moment: those that people chose, and all that hold. */
export type SyncRules = Pick<RuleBook, "chosen" | "rules">;

/** What the connection does with a client. There is one for each pairing. */
export interface ConnectedSync {
  readonly config: SyncConfig;
  readonly folderState: FolderHead | undefined;
  /** A cycle waits for the server, and nothing has moved for a while. */
  readonly isServerSilent?: boolean;
  /** Places of held rules where the server has files. */
  readonly heldThere?: ReadonlySet<string>;
  /** Files that the server seems to have lost. They wait for `settleLostFiles`. */
  lostFiles(): string[];
  settleLostFiles(isSentAgain: boolean): void;
  /** The move in `folderState`, in its canonical form. Nothing when it doesn't fit the rest. */
  pendingFolderMove(): FolderMoveRequest | undefined;
  /**
   * With the signal, it ends as soon as it can stop, hashing and scanning included: a file action
   * waits for that. Nothing that comes for it afterwards changes anything, also while the next one
   * runs. A failure may carry the server's `status`.
   */
  cycle(rules: SyncRules, signal: AbortSignal): Promise<CycleResult>;
  recordLocalOperation(change: LocalSyncChange, rules: SyncRules): void;
  /** Throws where a change that is about to be made could not be carried to the server. */
  assertFollows(change: LocalSyncChange, rules: SyncRules): void;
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

/** What a client knows from one cycle to the next. */
export interface SyncKnowledge {
  readonly config: SyncConfig;
  readonly options: SyncOptions;
  /** The real path of the workspace. */
  readonly root: string;
  /** What both sides agreed on, and what is still to be carried to the server. */
  readonly memory: SyncMemory;
  /** By workspace path. */
  readonly fingerprints: Map<string, HashedFile>;
  readonly setAside: SetAside;
  heldThere: ReadonlySet<string>;
}

/** What the parts of a cycle share. It ends with the cycle, and with it all that still waits. */
export interface WorkspaceSync extends SyncKnowledge {
  /** The rules that people chose. */
  readonly chosen: readonly SyncRule[];
  /** All that hold. */
  readonly selections: readonly SyncRule[];
  waiting: WaitingPlaces;
  /** What the cycle has put into the Trash, because the server has it no more. */
  takenAway: string[];
  /**
   * Files that both sides had, and where the server has them now: outside of what is synced with
   * this computer. From the latest list.
   */
  strays: ReadonlyMap<string, string>;

  /** Places that wait are "off". */
  modeFor(path: string): SyncMode;
  /** Where a workspace path is on the server. The empty one is the workspace itself. */
  serverPath(path: string): string;
  /** Folders that a sync rule spells unlike the disk, or unlike these paths of the server, wait. */
  passByOddRules(remote: Iterable<string>): void;
  /** Run before every change here, and again after every wait. */
  assertLocalCommit(): void;
  /** Only asks whether the cycle goes on. For long work, again and again. */
  assertOpen(): void;
  /** Runs a change of one file, here or there. The folders around it must stay the same meanwhile. */
  transferring<Result>(path: string, transfer: () => Promise<Result>): Promise<Result>;

  /**
   * `route` begins below "/api/native". What changes the server is sent only while
   * `assertLocalCommit` holds. A refusal of the server carries its `status`.
   */
  request(route: string, options?: SyncRequest): Promise<Response>;
  /** All files in the workspace's folder on the server, by workspace path. */
  fileList(): Promise<ServerFileRow[]>;
  /** The latest list came from a server that knows folders. */
  serverKnowsFolders: boolean;
  /** The clock of a server that moves folders as a whole, in its latest list of folders. */
  serverFolderMoveServerTime: number | null;

  /** The workspace's folder on the server, which every request then names. */
  activeWorkspaceRoot: Pick<FolderRow, "id" | "path"> | undefined;
  /** The workspace folder, once it is proven to be the one of the saved state. */
  activeWorkspaceGeneration: DirectoryProof | undefined;
}

export type SyncRequest = {
  method?: string;
  /** Sent as JSON. */
  body?: Record<string, unknown>;
  /** Sent as they are. */
  raw?: Uint8Array;
  headers?: Record<string, string>;
};
