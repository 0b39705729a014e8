// What the folder passes of one cycle hand on to each other.

import type { FolderRow } from "../server-rows";
import type { DirectoryProof, FolderReceipt, FolderState } from "../sync-state";

/** One look at a folder of the workspace. Numbers are decimal texts of 64 bits. */
export type DirectoryStamp = DirectoryProof & {
  device: string;
  /** The last change of its status, in nanoseconds since 1970. */
  changeNs: string;
};

/** The selected folders of the workspace, by path. */
export type LocalFolders = Map<string, { identity: string; stamp: DirectoryStamp }>;

/** The proof that this cycle works on the same folders as the one before. */
export type GenerationFrame = {
  verified: true;
  /** Of the workspace folder. */
  proof: DirectoryProof;
  device: string;
  /** The saved receipts, with the creation times that they lacked. */
  entries: Record<string, FolderReceipt>;
};

/** A folder that one side has removed. The other follows at the end of the cycle. */
export type PendingRemoval =
  | { kind: "local"; relative: string; receipt: FolderReceipt; identity: string }
  | { kind: "remote"; relative: string; receipt: FolderReceipt };

export type FolderContext =
  /** The server knows no folders. Those here are only remembered. */
  | { identityOnly: true; generation: GenerationFrame; selectionKey: string; mutate: false }
  | {
      identityOnly?: false;
      /** The workspace's folder on the server. */
      root: FolderRow | undefined;
      rows: FolderRow[];
      saved: FolderState | null;
      /** The sync rules as they were when the cycle began, as JSON. */
      selectionKey: string;
      /** Some rule lets folders change on both sides. */
      mutate: boolean;
      generation?: GenerationFrame;
      pending?: PendingRemoval[];
    };
