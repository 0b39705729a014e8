// The workspace files and the connection to the user's server, as the core uses them.

import type { ConnectionSettings, ConnectionView } from "../model/connection-view";
import type {
  TrashEntry,
  WorkspaceActionRequest,
  WorkspaceActionResult,
  WorkspaceListRequest,
  WorkspaceListing,
} from "../model/workspace-files";

/** Notes a finished local operation, so that the next sync carries it to the server. */
export type Remember = {
  (change: unknown): void;
  /** The sync state it is noted in; `null` while nothing is paired. */
  stateKey: string | null;
};

/** `check` throws once the connection has changed since the operation was asked for. */
export type WorkspaceMutation<Result> = (
  check: () => void,
  remember: Remember,
) => Result | Promise<Result>;

export interface ConnectionManager {
  /** Raised with each change of the connection. */
  readonly generation: number;
  view(): ConnectionView;
  start(): Promise<unknown>;
  configure(settings: Partial<ConnectionSettings>): Promise<ConnectionView>;
  pair(code: string, deviceName: string): Promise<ConnectionView>;
  syncNow(): { scheduled: boolean };
  disconnect(): ConnectionView;
  /** Runs one such operation at a time, while sync waits. */
  withWorkspaceMutation<Result>(operation: WorkspaceMutation<Result>): Promise<Result>;
  libraryRequest(path: string, options?: RequestInit): Promise<Response>;
  close(): Promise<void>;
}

export interface WorkspaceCatalog {
  list(request: WorkspaceListRequest): Promise<WorkspaceListing>;
  close(): Promise<unknown>;
}

/** Changes in the folder structure that the server reports. */
export interface RemoteAdoptions {
  adoptRemoteCasePath(...change: never[]): unknown;
  adoptRemoteCaseDirectory(...change: never[]): unknown;
  adoptRemoteDirectoryMove(...change: never[]): unknown;
  adoptRemoteDirectory(...change: never[]): unknown;
  retireRemoteDirectory(...change: never[]): unknown;
}

export interface WorkspaceActions extends RemoteAdoptions {
  perform(request: WorkspaceActionRequest): Promise<WorkspaceActionResult>;
  /** Finishes or cancels interrupted operations. Answers the ids of those that need attention. */
  recover(remember: Remember): Promise<string[]>;
  trash(): TrashEntry[] | Promise<TrashEntry[]>;
}
