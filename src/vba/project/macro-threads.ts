// Starts the threads in which macros run, and listens to them. A thread has its memory and
// a job its time; whichever of answer, failure, end, timer and cancel comes first settles
// the job, and nothing that comes later changes that.

import { Worker } from "node:worker_threads";
import type { VbaWorkerReply, VbaWorkerRequest } from "./worker/messages";

const memory = { maxOldGenerationSizeMb: 128, maxYoungGenerationSizeMb: 32, stackSizeMb: 4 };
const spareLife = 60_000; // ms

export class MacroThreads {
  readonly #program: string;
  readonly #most: number;
  readonly #alive = new Set<Worker>();
  #spare: { thread: Worker; timer: NodeJS.Timeout } | undefined;

  /** `program` is the built file of `vba-worker`. */
  constructor(program: string, most: number) {
    this.#program = program;
    this.#most = most;
  }

  start(request: VbaWorkerRequest): Worker {
    const thread = this.#takeSpare() ?? this.#newThread();
    thread.ref();
    thread.postMessage(request);
    return thread;
  }

  /**
   * Keeps a thread that is done for whatever comes next, since loading its program takes
   * most of a macro's time. People look at their macros before they run one.
   */
  release(thread: Worker): void {
    const last = this.#takeSpare();
    if (last) stopThread(last);
    thread.unref();
    const timer = setTimeout(() => this.endSpare(), spareLife).unref();
    this.#spare = { thread, timer };
  }

  endSpare(): void {
    const thread = this.#takeSpare();
    if (thread) stopThread(thread);
  }

  #takeSpare(): Worker | undefined {
    clearTimeout(this.#spare?.timer);
    const thread = this.#spare?.thread;
    this.#spare = undefined;
    return thread && this.#alive.has(thread) ? thread : undefined;
  }

  #newThread(): Worker {
    if (this.#alive.size >= this.#most)
      throw new Error("Wait for a macro worker to stop before starting another.");
    const thread = new Worker(this.#program, { resourceLimits: memory, execArgv: [] });
    this.#alive.add(thread);
    thread.on("exit", () => this.#alive.delete(thread));
    // An idle thread that fails would else end the application.
    thread.on("error", () => {});
    return thread;
  }
}

/** Nobody waits for it: a thread counts until it has ended. */
export function stopThread(thread: Worker): void {
  thread.terminate().catch(() => {});
}

export type MacroJob<Value> = {
  answer: Promise<Value>;
  cancel(): void;
};

/** Waits for the answer with this token, or for one about the thread as a whole. */
export function listen<Value>(
  thread: Worker,
  { token, longest }: { token: string | undefined; longest: number }, // milliseconds
): MacroJob<Value> {
  let succeed: (value: Value) => void;
  let fail: (error: Error) => void;
  const answer = new Promise<Value>((resolve, reject) => {
    succeed = resolve;
    fail = reject;
  });
  const failWith = (sentence: string) => fail(new Error(sentence));

  const receive = (reply: VbaWorkerReply) => {
    if ("hasBegun" in reply) return startTime();
    if (reply.token !== token && (reply.ok || reply.token)) return;
    if (reply.ok) succeed(reply.value as Value);
    else failWith(reply.error || "Macro failed.");
  };
  const failed = ({ code, message }: NodeJS.ErrnoException) =>
    failWith(
      code === "ERR_WORKER_OUT_OF_MEMORY"
        ? "Macro memory limit reached; no changes were applied."
        : message,
    );
  const ended = (code: number) =>
    failWith(`Macro worker stopped before completion (${code}). No changes were applied.`);
  thread.on("message", receive).on("error", failed).on("exit", ended);

  let timer: NodeJS.Timeout | undefined;
  function startTime(): void {
    clearTimeout(timer);
    const sentence = "Macro time limit reached; no changes were applied.";
    timer = setTimeout(failWith, longest, sentence);
  }
  function settled(): void {
    clearTimeout(timer);
    thread.off("message", receive).off("error", failed).off("exit", ended);
  }
  return {
    answer: answer.finally(settled),
    cancel: () => failWith("Macro cancelled; no changes were applied."),
  };
}
