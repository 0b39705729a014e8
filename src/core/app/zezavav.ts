// All that the main process remembers from start to quit, in one record. The
// commands, the status and the close of the window work on it.

import type { AppWindow, Shell } from "../../shell/shell";
import type { MediaKind } from "../model/media";
import type { Services } from "../services/services";
import type { DocumentStore } from "../store/document-store";

/** What a second start gives to the first one. */
export type Handover = { file?: string | undefined };

export type Zezavav = {
  readonly version: string;
  readonly shell: Shell<Handover>;
  readonly window: AppWindow;
  readonly store: DocumentStore;
  readonly services: Services;
  /** The maker's addresses. Empty where the build has none. */
  readonly addresses: { website: string; feedback: string };

  /** The quit is decided: nothing is written any more. */
  closing: boolean;
  /** The quit, once it has begun. */
  end?: Promise<void>;
  /** The user wants to close the window and is being asked about it. */
  closePending: boolean;
  /** Those who wait for the page to hand over its latest edits, by the id they sent. */
  readonly flushes: Map<string, (failure: string | undefined) => void>;
  /** The running save of each open file. */
  readonly saveJobs: Map<string, Promise<unknown>>;
  /** At most two. A job that is still being prepared holds its place. */
  readonly printJobs: Set<string>;
  mailDraftJobs: number;
  /** Files from the system or a second start that the page has not taken yet. */
  readonly shellFiles: string[];
  /** Whether each kind's play queue comes from the server. */
  readonly serverMode: Record<MediaKind, boolean>;
  /** The connection to which the server's play queues belong. */
  queueGeneration: number;
};

export function createZezavav(
  parts: Pick<
    Zezavav,
    "version" | "shell" | "window" | "store" | "services" | "addresses" | "serverMode"
  >,
): Zezavav {
  return {
    ...parts,
    closing: false,
    closePending: false,
    flushes: new Map(),
    saveJobs: new Map(),
    printJobs: new Set(),
    mailDraftJobs: 0,
    shellFiles: [],
    queueGeneration: 0,
  };
}
