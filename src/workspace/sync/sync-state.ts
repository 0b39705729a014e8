// What sync remembers between its cycles and across restarts: one JSON record for each
// pairing, in the data directory. Without it nobody could tell a file that was removed
// on one side from one that is new on the other.

import type { FolderMoveRequest } from "./server-rows";
import type { LocalEntry } from "./workspace-sync";

/** Where people have taken a file here, until the server has followed. */
export type Away = {
  /** `null` for the Trash. */
  to: string | null;
  /**
   * The file was missing already when its folder was moved or trashed. That explains the
   * folder, but the file counts as any other that is suddenly gone.
   */
  wasGone?: true;
};

/** What both sides last agreed on for one file. */
export type FileBase = {
  /** Of the server's file. */
  id: string;
  revision: number;
  /** SHA-256 of the content. */
  hash: string;
  /** Nothing while the file is in its place. */
  away?: Away;
};

/** The latest upload of a file, while nobody knows whether it has arrived. */
export type SentFile = LocalEntry & {
  uploadId: string;
  /** Of a new file. One that both sides have says it in its `FileBase`. */
  away?: Away;
};

/**
 * Tells a folder from another one that has taken its name. Numbers are kept as decimal
 * texts, because they need their full 64 bits.
 */
export type DirectoryProof = {
  /** Its number on the disk. */
  identity: string;
  /** The creation time in nanoseconds since 1970; `null` where the file system has none. */
  birthNs: string | null;
};

/** One folder that exists on both sides. */
export type FolderReceipt = DirectoryProof & {
  /** Of the server's folder. */
  id: string;
};

/** The folders that both sides have. Entries are kept by workspace path. */
export type FolderState = {
  /** 1 comes from an older version of the application and has no creation times. */
  version: 1 | 2;
  /** The server knew no folders then: all ids are local ones. */
  identityOnly?: boolean;
  /** The server's folder for this workspace. */
  namespace: string;
  rootId: string | null;
  /** The sync rules of that time, as JSON. */
  selectionKey: string;
  entries: Record<string, FolderReceipt>;
  generation?: { root: DirectoryProof };
  /** Saved before it was sent. Goes once the server's answer is noted. */
  pendingMove?: FolderMoveRequest;
};

/** The folder state without its receipts, which are kept in a table of their own. */
export type FolderHead = Omit<FolderState, "entries">;
