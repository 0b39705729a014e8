// What the main process and a macro worker say to each other. All of it is copied on
// the way, so no macro ever holds a record of the open file.

import type { Change } from "../../../core/bridge/model-change";
import type { DocumentModel } from "../../../core/model/document-model";
import type { VbaModuleSource } from "../../../core/model/macro";
import type { VbaRunContext, VbaRunResult } from "../../host";
import type { CompilerConstants, VbaModuleChange } from "../../project-rules";

/** The project inside a macro-enabled file, as opened or last saved. */
export type EmbeddedSource = {
  archive: Uint8Array;
  extension: string; // without its dot
  /** Each sheet of the file is still at its place in the model, whatever its name. */
  keepsSheets: boolean;
};

/** A project can also come as source files, or as one typed module. */
export type VbaWorkerInput =
  | EmbeddedSource
  | { modules: readonly VbaModuleSource[]; compilerConstants: CompilerConstants }
  | { source: string };

/** A new project for a worker. A "session" keeps it for runs to come; all others are answered. */
export type VbaWorkerRequest =
  | (VbaWorkerInput & { operation: "inspect"; changes?: readonly VbaModuleChange[] | undefined })
  | (VbaWorkerInput & { operation: "session" })
  | (VbaWorkerInput & { operation: "run" } & VbaRun)
  | (EmbeddedSource & { operation: "rewrite"; changes: readonly VbaModuleChange[] });

export type VbaRun = {
  entry: string; // module, point and procedure
  context: VbaRunContext;
} & SentModel;

/** Whole, or as what differs from the one that both sides had last. */
type SentModel = { model: DocumentModel } | { model?: undefined; change: Change | undefined };

/** Another run of the kept project. */
export type VbaRunMessage = VbaRun & { token: string };

/** The result's model travels as what differs from the one that the run began with. */
export type VbaRunAnswer = Omit<VbaRunResult, "model"> & { change: Change | undefined };

/** Comes before the work: on a busy computer, loading the worker's program may take seconds. */
type Begun = { hasBegun: true };

/** Without a token, the answer is about the worker as a whole. */
export type VbaWorkerReply =
  | Begun
  | { token?: string | undefined; ok: true; value: unknown }
  | { token?: string | undefined; ok: false; error: string };
