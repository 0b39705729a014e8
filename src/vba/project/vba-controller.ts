// Runs the macros of open files. All work happens in threads, on copies: a run changes
// nothing until its result is applied. A project can be kept between its runs, with its
// variables. Whatever fails in it, or makes it another project, ends it.

import type { Worker } from "node:worker_threads";
import { changeBetween } from "../../core/bridge/change-between";
import { withChange } from "../../core/bridge/with-change";
import type { DocumentModel } from "../../core/model/document-model";
import type { DocumentView } from "../../core/model/document-session";
import type {
  VbaInspectResult,
  MacroOutcome,
  MacroRun,
  VbaRunReply,
  MacroSource,
} from "../../core/model/macro";
import { sameValue } from "../../core/model/same-value";
import { asSentence } from "../../core/model/text/as-sentence";
import type { VbaSourceCopy, VbaController as Macros } from "../../core/services/macros";
import { steadyTime } from "../../core/services/steady-time";
import type { DocumentStore } from "../../core/store/document-store";
import { isIntegerWithin, isNumberWithin } from "../../workbook/model/checks";
import { validateVbaProjectChanges } from "../project-rules";
import { listen, MacroThreads, stopThread, type MacroJob } from "./macro-threads";
import { embeddedSource, isSameSource, projectSource } from "./project-source";
import type {
  VbaWorkerInput,
  VbaRun,
  VbaRunAnswer,
  VbaRunMessage,
  VbaWorkerRequest,
} from "./worker/messages";

const mostJobs = 2;
const mostResults = 8;
const resultLife = 60_000; // ms
const largestCopy = 10 * 1024 * 1024; // bytes

type MacroStore = Pick<DocumentStore, "session" | "validate" | "draft" | "view">;

/** A thread that keeps its project between runs. */
type VbaProjectRuntime = {
  id: string; // of the open file
  source: VbaWorkerInput;
  thread: Worker;
  /** The last model that the thread had, too. */
  known?: DocumentModel;
};

/** A run that went well, on the file's model as it was then. */
type FinishedRun = {
  base: DocumentModel;
  model: DocumentModel;
  answer: VbaRunAnswer;
  project?: VbaProjectRuntime;
  projectState?: "retained" | "initialized";
};

/** A result that waits to be applied. */
type PendingMacroResult = Pick<FinishedRun, "base" | "model" | "project"> & {
  id: string;
  outcome: MacroOutcome;
  expires: number; // by `steadyTime`
  timer?: NodeJS.Timeout;
};

type WholeRun = Omit<VbaRun, "model" | "change"> & { model: DocumentModel };

type VbaSourceCopySnapshot = {
  archive: Uint8Array;
  model: DocumentModel;
  editVersion: number;
  /** The editor's model, which may reach the store while the copy is made. */
  latest: DocumentModel | undefined;
};

export class VbaController implements Macros {
  readonly #store: MacroStore;
  readonly #threads: MacroThreads;
  readonly #mostProjects: number;
  readonly #longest: number;
  readonly #jobs = new Map<string, MacroJob<unknown>>();
  readonly #projects = new Map<string, VbaProjectRuntime>();
  readonly #results = new Map<string, PendingMacroResult>();
  #isClosed = false;

  /** `program` is the built file of the worker, `timeout` the time of a job in milliseconds. */
  constructor(
    store: MacroStore,
    {
      program,
      maxProjectSessions = 4,
      timeout = 5_000,
    }: {
      program: string;
      maxProjectSessions?: number;
      timeout?: number;
    },
  ) {
    if (!isIntegerWithin(maxProjectSessions, 1, 8))
      throw new Error("Invalid VBA project session limit.");
    if (!isNumberWithin(timeout, 1, 30_000)) throw new Error("Invalid VBA worker time limit.");
    this.#store = store;
    this.#threads = new MacroThreads(program, maxProjectSessions + 2);
    this.#mostProjects = maxProjectSessions;
    this.#longest = timeout;
  }

  async inspect(id: string, options: MacroSource): Promise<VbaInspectResult> {
    this.#assertOpen();
    const changes = options.mode === "embedded" ? options.changes : undefined;
    if (changes !== undefined) validateVbaProjectChanges(changes);
    const source = projectSource(this.#store.session(id), options);
    return this.#once(id, { ...source, operation: "inspect", changes });
  }

  // Runs

  async run(id: string, options: MacroRun): Promise<VbaRunReply> {
    this.#assertOpen();
    this.#assertFree(id);
    const { entry, context = {}, retainProject = false } = options;
    if (typeof retainProject !== "boolean") throw new Error("Invalid VBA project lifetime option.");
    this.#discardResults(({ expires }) => expires < steadyTime());
    if (retainProject && [...this.#results.values()].some((held) => held.id === id))
      throw new Error("Apply or cancel this file’s previous macro result first.");

    const session = this.#store.session(id);
    const source = projectSource(session, options);
    const { model } = session;
    this.#store.validate(id, model);
    const run = { entry, context, model };
    const finished = retainProject
      ? await this.#runKept(id, source, run)
      : await this.#runOnce(id, source, run);
    try {
      return this.#hold(id, finished);
    } catch (error) {
      this.#endProject(finished.project);
      throw error;
    }
  }

  async #runOnce(id: string, source: VbaWorkerInput, run: WholeRun): Promise<FinishedRun> {
    this.#endProject(this.#projects.get(id));
    const answer = await this.#once<VbaRunAnswer>(id, { ...source, operation: "run", ...run });
    return finishedRun(run.model, answer);
  }

  async #runKept(id: string, source: VbaWorkerInput, run: WholeRun): Promise<FinishedRun> {
    const last = this.#projects.get(id);
    const isKept = last !== undefined && isSameSource(last.source, source);
    if (!isKept) this.#endProject(last);
    const project = isKept ? last : this.#startProject(id, source);
    const { thread, known } = project;
    const { model, ...rest } = run;
    const token = crypto.randomUUID();
    const message: VbaRunMessage = {
      ...rest,
      ...(known ? { change: changeBetween(known, model) } : { model }),
      token,
    };
    try {
      thread.ref();
      thread.postMessage(message);
      const finished = finishedRun(model, await this.#answer<VbaRunAnswer>(id, thread, token));
      project.known = finished.model;
      thread.unref(); // an idle one keeps nobody from quitting
      return { ...finished, project, projectState: isKept ? "retained" : "initialized" };
    } catch (error) {
      this.#endProject(project);
      const sentence = asSentence((error as Error).message);
      throw new Error(`${sentence} VBA project state was reset.`, { cause: error });
    }
  }

  /** Holds the result of a run until it is applied. Nothing else may have changed the file. */
  #hold(id: string, { base, model, answer, project, projectState }: FinishedRun): VbaRunReply {
    if (!sameValue(this.#store.session(id).model, base))
      throw new Error("The file changed during the macro. No macro changes were applied.");
    this.#store.validate(id, model);
    this.#discardResults((held) => held.id === id || held.expires < steadyTime(), project);
    if (this.#results.size >= mostResults) throw new Error("Close an earlier macro result first.");

    const { changed, activeSheet, activeCell, wordSelection, messages, steps } = answer;
    const outcome = { changed, activeSheet, activeCell, wordSelection, messages: [...messages] };
    const token = crypto.randomUUID();
    const held: PendingMacroResult = {
      id,
      base,
      model,
      project,
      outcome,
      expires: steadyTime() + resultLife,
    };
    // A kept project must not go on with variables whose result nobody took.
    if (project)
      held.timer = setTimeout(
        () => this.#discardResults((one) => one === held),
        resultLife,
      ).unref();
    this.#results.set(token, held);
    return { ...outcome, token, steps, ...(projectState && { projectState }) };
  }

  apply(id: string, token: string): DocumentView & { macro: MacroOutcome } {
    const held = this.#results.get(token);
    if (held?.id !== id) throw expired();
    this.#release(token, held);
    try {
      if (held.expires < steadyTime()) throw expired();
      const session = this.#store.session(id);
      if (!sameValue(session.model, held.base))
        throw new Error("The file changed. Macro changes were not applied.");
      this.#store.validate(id, held.model);
      if (held.outcome.changed !== 0) this.#store.draft(id, held.model);
      session.macrosExecuted = true;
      return { ...this.#store.view(session), macro: held.outcome };
    } catch (error) {
      this.#endProject(held.project);
      throw error;
    }
  }

  // Edited copies of the file's own project

  async prepareSourceCopy(
    id: string,
    changes: unknown[],
    { model: latest }: { model?: DocumentModel | undefined } = {},
  ): Promise<VbaSourceCopy> {
    this.#assertOpen();
    validateVbaProjectChanges(changes);
    const session = this.#store.session(id);
    const source = embeddedSource(session);
    const { model, editVersion = 0 } = session;
    const copied = latest ?? model;
    this.#store.validate(id, copied);
    const snapshot: VbaSourceCopySnapshot = { archive: source.archive, model, editVersion, latest };
    const archive = await this.#once<Uint8Array>(id, { ...source, operation: "rewrite", changes });
    this.assertSourceCopyCurrent(id, snapshot);
    if (archive.length > largestCopy) throw new Error("Edited Office copy exceeds 10 MiB.");
    return { archive, snapshot, model: copied };
  }

  assertSourceCopyCurrent(id: string, snapshot: unknown): void {
    const { archive, model, editVersion, latest } = snapshot as VbaSourceCopySnapshot;
    const now = this.#store.session(id);
    const isUntouched = (now.editVersion ?? 0) === editVersion && sameValue(now.model, model);
    const isLatest = latest !== undefined && sameValue(now.model, latest);
    if (!now.editable || now.macros?.archive !== archive || !(isUntouched || isLatest))
      throw new Error(
        "The file changed while preparing its VBA copy. Your original is unchanged. Try again after editing has finished.",
      );
  }

  // Ends

  cancel(id: string): true {
    this.#jobs.get(id)?.cancel();
    this.#discardResults((held) => held.id === id);
    return true;
  }

  reset(id: string): true {
    this.cancel(id);
    this.#endProject(this.#projects.get(id));
    return true;
  }

  close(): void {
    this.#isClosed = true;
    for (const job of this.#jobs.values()) job.cancel();
    this.#discardResults(() => true);
    for (const project of [...this.#projects.values()]) this.#endProject(project);
    this.#threads.endSpare();
  }

  /** Each takes its project with it, but for the one that goes on. */
  #discardResults(
    isOver: (held: PendingMacroResult) => boolean,
    current?: VbaProjectRuntime,
  ): void {
    for (const [token, held] of [...this.#results])
      if (isOver(held)) {
        this.#release(token, held);
        if (held.project !== current) this.#endProject(held.project);
      }
  }

  #release(token: string, { timer }: PendingMacroResult): void {
    clearTimeout(timer);
    this.#results.delete(token);
  }

  #endProject(project: VbaProjectRuntime | undefined): void {
    if (!project || this.#projects.get(project.id) !== project) return;
    this.#projects.delete(project.id);
    stopThread(project.thread);
  }

  // Threads

  #assertOpen(): void {
    if (this.#isClosed) throw new Error("The macro controller is closed.");
  }

  #assertFree(id: string): void {
    if (this.#jobs.has(id)) throw new Error("A macro operation is already running for this file.");
    if (this.#jobs.size >= mostJobs)
      throw new Error("Finish another macro before running this one.");
  }

  /** A thread for a single answer. One that ran a macro serves nobody else. */
  async #once<Value>(id: string, request: VbaWorkerRequest): Promise<Value> {
    this.#assertFree(id);
    const thread = this.#threads.start(request);
    try {
      const value = await this.#answer<Value>(id, thread);
      if (request.operation === "run" || this.#isClosed) stopThread(thread);
      else this.#threads.release(thread);
      return value;
    } catch (error) {
      stopThread(thread);
      throw error;
    }
  }

  #startProject(id: string, source: VbaWorkerInput): VbaProjectRuntime {
    if (this.#projects.size >= this.#mostProjects)
      throw new Error("Reset a VBA project in another open file before starting this project.");
    const thread = this.#threads.start({ ...source, operation: "session" });
    const project = { id, source, thread };
    thread.on("exit", () => this.#endProject(project));
    this.#projects.set(id, project);
    return project;
  }

  async #answer<Value>(id: string, thread: Worker, token?: string): Promise<Value> {
    const job = listen<Value>(thread, { token, longest: this.#longest });
    this.#jobs.set(id, job);
    try {
      return await job.answer;
    } finally {
      this.#jobs.delete(id);
    }
  }
}

function finishedRun(base: DocumentModel, answer: VbaRunAnswer): FinishedRun {
  const { change } = answer;
  return { base, model: change ? (withChange(base, change) as DocumentModel) : base, answer };
}

function expired(): Error {
  return new Error("This macro result expired. Run it again.");
}
