// Macros, as the core uses them. Their code runs in a worker, on a copy of the
// open file's model.

import type { DocumentModel } from "../model/document-model";
import type { DocumentView } from "../model/document-session";
import type {
  VbaInspectResult,
  MacroOutcome,
  MacroRun,
  VbaRunReply,
  MacroSource,
  VbaModuleSource,
} from "../model/macro";

/** A macro-bearing package with edited modules, and what it was made from. */
export type VbaSourceCopy = { archive: Uint8Array; snapshot: unknown; model: DocumentModel };

export interface VbaController {
  inspect(id: string, options: MacroSource): Promise<VbaInspectResult>;
  run(id: string, options: MacroRun): Promise<VbaRunReply>;
  apply(
    id: string,
    token: string,
  ): Promise<DocumentView & { macro: MacroOutcome }> | (DocumentView & { macro: MacroOutcome });
  cancel(id: string): true;
  /** Ends the file's running macro and forgets its project. */
  reset(id: string): true;
  prepareSourceCopy(
    id: string,
    changes: unknown[],
    options: { model?: DocumentModel | undefined },
  ): Promise<VbaSourceCopy>;
  /** Throws when the file changed since the copy was made. */
  assertSourceCopyCurrent(id: string, snapshot: unknown): void;
  close(): void | Promise<void>;
}

/** Macro modules as files. */
export type VbaSourceFiles = {
  readVbaSourceFile(file: string): string;
  readVbaProjectSources(files: string[]): VbaModuleSource[];
  writeVbaSourceFile(
    file: string,
    source: string,
    options: {
      classModule: boolean;
      commitCopy: (target: string, bytes: Uint8Array) => { path: string };
    },
  ): { path: string };
};
