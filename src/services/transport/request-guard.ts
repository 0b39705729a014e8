// Watches over one request from its first byte to the end of the answer's body: it ends
// when nobody wants it any more, when its way to the server is no longer permitted, and,
// while somebody waits for the server, after half a minute in which nothing moves.

import { longestSilence, noAnswer } from "../../core/services/whole-body";

const timeBetweenChecks = 250; // ms

type GuardOptions = {
  /** Of whoever asked. */
  wanted?: AbortSignal | undefined;
  /** Throws when the request may not go on. Run all the time, where it is given. */
  assertPermitted?: (() => void) | undefined;
  onRelease: () => void;
};

export class RequestGuard {
  readonly #controller = new AbortController();
  readonly #options: GuardOptions;
  readonly #checks: NodeJS.Timeout | undefined;
  #silence: NodeJS.Timeout | undefined;
  #isWaiting = true;

  constructor(options: GuardOptions) {
    this.#options = options;
    const { wanted, assertPermitted } = options;
    if (wanted?.aborted) this.#unwanted();
    else wanted?.addEventListener("abort", this.#unwanted);
    if (assertPermitted) this.#checks = setInterval(this.#isPermitted, timeBetweenChecks).unref();
    this.waitOn();
  }

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  cancel(reason: unknown): void {
    this.#controller.abort(reason);
  }

  /** Something has moved: the half minute begins anew. */
  waitOn(): void {
    clearTimeout(this.#silence);
    if (!this.#isWaiting) return; // the last bytes may leave after the answer has begun
    this.#silence = setTimeout(() => this.cancel(new Error(noAnswer)), longestSilence).unref();
  }

  stopWaiting(): void {
    this.#isWaiting = false;
    clearTimeout(this.#silence);
  }

  /** Throws the reason why the request has ended or must end now. */
  check(): void {
    this.#isPermitted();
    this.signal.throwIfAborted();
  }

  release(): void {
    this.stopWaiting();
    clearInterval(this.#checks);
    this.#options.wanted?.removeEventListener("abort", this.#unwanted);
    this.#options.onRelease();
  }

  /** Hands the body on piece by piece, as it is asked for. `onPiece` is called for each. */
  guarded(body: ReadableStream<Uint8Array>, onPiece: () => void): ReadableStream<Uint8Array> {
    const reader = body.getReader();
    const { signal } = this;
    const end = (reason: unknown) => {
      this.release();
      this.cancel(reason);
      reader.cancel(reason).catch(() => {}); // who reads knows the reason
    };
    return new ReadableStream<Uint8Array>(
      {
        start(controller) {
          const fail = () => {
            controller.error(signal.reason);
            end(signal.reason);
          };
          signal.addEventListener("abort", fail, { once: true });
        },
        pull: async (controller) => {
          try {
            this.check();
            const { done, value } = await reader.read();
            this.check();
            if (!done) {
              onPiece();
              controller.enqueue(value);
              return;
            }
            this.release();
            controller.close();
          } catch (error) {
            end(error);
          }
        },
        cancel: end,
      },
      { highWaterMark: 0 },
    );
  }

  readonly #unwanted = () => this.cancel(this.#options.wanted!.reason);

  readonly #isPermitted = () => {
    try {
      this.#options.assertPermitted?.();
    } catch (error) {
      this.cancel(error);
    }
  };
}
