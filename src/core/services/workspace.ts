// The workspace files and the connection to the user's server, as the core uses them.

import type { ConnectionSettings, ConnectionView } from "../model/connection-view";
import type {
  TrashList,
  WorkspaceActionRequest,
  WorkspaceActionResult,
  WorkspaceListRequest,
  WorkspaceListing,
} from "../model/workspace-files";

/** A file action that is done here and that the next sync carries to the server. */
export type LocalSyncChange = {
  /** Of the file action. */
  id: string;
  /** A rename is a move. */
  kind: "move" | "trash" | "restore";
  /** Where sync knows the entry: for a restore its place before it was trashed. */
  source: string;
  /** `null` for the Trash. */
  destination: string | null;
  /** Every file of the moved tree, at or below `source`. Folders are not listed. */
  files: string[];
};

/** Throws when the work at hand must not go on. May take a moment, so wait for it. */
export type Check = () => void | Promise<void>;

/** Notes a finished local operation, so that the next sync carries it to the server. */
export type Remember = {
  (change: LocalSyncChange): void;
  /** The sync state it is noted in; `null` while nothing is paired. */
  stateKey: string | null;
  /**
   * Asked before anything moves, also while nothing is paired: throws where sync could
   * not follow the change later. Once it is made, it is noted whatever the rules say.
   */
  assertFollows(change: LocalSyncChange): void;
  /**
   * Run before something is renamed or moved: its sync rules hold at its new place, too. So sync never
   * meets it there without them, though the disk may be full before the action ends. Gives what ends
   * them there again, for when it stays where it is.
   */
  copyRules(source: string, destination: string): () => void;
  /** Run once it is there: they end at its earlier place. */
  moveRules(source: string, destination: string): void;
};

/** `check` throws once the connection has changed since the operation was asked for. */
export type WorkspaceMutation<Result> = (
  check: () => void,
  remember: Remember,
) => Result | Promise<Result>;

/** A request to the server's libraries: organizer, mail, media, photos and files. */
export type LibraryRequest = {
  method?: "GET" | "HEAD" | "POST" | "PUT" | "DELETE";
  /** Sent as JSON. */
  body?: unknown;
  /** Only a byte range is taken over. */
  headers?: { Range?: string; range?: string };
  signal?: AbortSignal;
  /** For work that nobody asked for: it waits where the user's network policy says so. */
  respectNetworkPolicy?: boolean;
};

export interface ConnectionManager {
  /** Raised with each change of the connection. */
  readonly generation: number;
  /** The sync state that local changes are noted in; `null` while nothing is paired. */
  readonly stateKey: string | null;
  view(): ConnectionView;
  start(): Promise<unknown>;
  configure(settings: Partial<ConnectionSettings>): Promise<ConnectionView>;
  pair(code: string, deviceName: string): Promise<ConnectionView>;
  syncNow(): { scheduled: boolean };
  disconnect(): ConnectionView;
  /** Runs one such operation at a time, while sync waits. */
  withWorkspaceMutation<Result>(operation: WorkspaceMutation<Result>): Promise<Result>;
  libraryRequest(path: string, options?: LibraryRequest): Promise<Response>;
  close(): Promise<void>;
}

export interface WorkspaceCatalog {
  list(request: WorkspaceListRequest): Promise<WorkspaceListing>;
  close(): Promise<unknown>;
}

/** What came of a change that the server asked for. */
export type RemoteAdoption =
  | WorkspaceActionResult
  /** A crash had kept the change from being noted; it was made already. */
  | { path: string; recovered: true };

/**
 * Changes in the folder structure that the server reports, made here as file actions.
 * Sync calls them in the middle of a cycle, so they must not wait for the lock of
 * `withWorkspaceMutation`. Each runs its `check` until the moment it commits.
 */
export interface RemoteAdoptions {
  /** Only the letter case of a file's name changes. */
  adoptRemoteCasePath(source: string, destination: string, check: Check): Promise<RemoteAdoption>;
  /** The same for a folder. */
  adoptRemoteCaseDirectory(
    source: string,
    destination: string,
    check: Check,
  ): Promise<RemoteAdoption>;
  adoptRemoteDirectoryMove(
    source: string,
    destination: string,
    check: Check,
  ): Promise<RemoteAdoption>;
  /** The same for one file, whose earlier versions go along. */
  adoptRemoteFileMove(source: string, destination: string, check: Check): Promise<RemoteAdoption>;
  /** Creates the folder. */
  adoptRemoteDirectory(path: string, check: Check): Promise<RemoteAdoption>;
  /** Trashes the folder if it is empty and still has this identity. */
  retireRemoteDirectory(path: string, identity: string, check: Check): Promise<RemoteAdoption>;
  /** Trashes a file, or a folder with all that is in it, that was removed on the server. */
  retireRemoteEntry(path: string, check: Check): Promise<WorkspaceActionResult>;
}

export interface WorkspaceActions extends RemoteAdoptions {
  perform(request: WorkspaceActionRequest): Promise<WorkspaceActionResult>;
  /**
   * Whether `recover` would find anything to do, with changes to note in this sync state.
   * Recovery interrupts a running sync, which is a pity when there is nothing to recover.
   */
  needsRecovery(stateKey: string | null): boolean | Promise<boolean>;
  /** Finishes or cancels interrupted operations. Answers the ids of those that need attention. */
  recover(remember: Remember): Promise<string[]>;
  /** An item whose files another program has taken away is left out. */
  trash(): TrashList | Promise<TrashList>;
}
