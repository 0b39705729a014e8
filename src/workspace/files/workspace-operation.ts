// One file action as the journal keeps it. The record is written before anything in
// the workspace changes and again at each step, so that after a crash it tells what
// was about to happen and how far it came.

import type { LocalSyncChange } from "../../core/services/workspace";
import type { VersionRecord } from "../../core/store/version-history";

export type OperationKind = "move" | "trash" | "restore" | "copy" | "mkdir";

export type OperationState =
  /** A copy or a new folder is being built in its private payload. */
  | "staging"
  /** It was not finished. The payload is kept in the Trash. */
  | "incomplete"
  /** All checks have passed, and the move helper is about to run. */
  | "prepared"
  /** The helper has confirmed the move; versions and sync don't know of it yet. */
  | "moved"
  | "complete"
  | "trashed"
  /** A Trash record whose payload was taken out again. */
  | "restored"
  /** Nothing has changed. */
  | "cancelled"
  /** The entry is at neither end. */
  | "attention";

export function isUnderWay({ state }: Pick<WorkspaceOperation, "state">): boolean {
  return ["staging", "prepared", "moved", "attention"].includes(state);
}

/** Paths lie below the workspace. Those of private payloads need `operationPath`. */
export type WorkspaceOperation = {
  version: 1;
  /** Also names the record and the private folder. */
  id: string;
  kind: OperationKind;
  state: OperationState;
  source: string;
  destination: string;
  /** The payloads that `source` and `destination` may name. */
  privatePayloads: string[];
  /** `entryIdentity` of what moves. */
  identity: string;
  directory: boolean;
  /** Milliseconds since 1970, as all times here. */
  created: number;
  /**
   * Where the move helper holds the entry between taking it from its place and putting
   * it into the new one. Written before the helper starts: killed in between, it leaves
   * the entry there, and nobody else knows.
   */
  capture?: string;
  /** The Trash record that is restored. */
  restoreId?: string;
  /** Where the entry was before it went into the Trash. */
  original?: string;
  history?: WorkspaceHistoryPlan;
  /** The sync state that `syncChange` belongs to. No other one may ever get it. */
  syncStateKey?: string;
  syncChange?: LocalSyncChange;
  /** Sync has taken the change over, or it never happened. */
  syncRecorded?: boolean;
  finished?: number;
  restored?: number;
  /** Where a failed move helper left the entry. */
  recovery?: string;
};

/** How the earlier versions of the moving files follow them. */
export type WorkspaceHistoryPlan = {
  version: 1;
  id: string;
  source: string;
  destination: string;
  directory: boolean;
  plans: HistoryRelocation[];
};

export type HistoryRelocation = {
  /** The file's absolute path before and after the move. */
  target: string;
  newTarget: string;
  /** The names of its folders of version records. */
  key: string;
  newKey: string;
  /** Of the first folder as it was planned with, or `null` where there is none. */
  stamp: string | null;
  /** What is written into the second folder. */
  entries: VersionRecord[];
};

/** Where an operation keeps an entry that is hidden from its user: in the Trash, or being made. */
export function payloadOf(id: string): string {
  return `.tamwick-fileop-${id}/payload`;
}
