// Speaks the browser's own debugging protocol over two pipes. Every message is a
// JSON text that ends in a NUL byte; no port is opened.

import type { Readable, Writable } from "node:stream";

type Parameters = Record<string, unknown>;
type Reply = { id: number; result?: Parameters; error?: { message: string } };
type Event = { method: string; params: Parameters; sessionId?: string };
type Listener = (parameters: never) => void;
type Waiting = {
  session: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
};

/** The other end is gone: the browser or its page was closed, or it failed. */
export class BrowserGone extends Error {
  constructor() {
    super("The browser has given up the page. It may need more memory.");
  }
}

/** One conversation, with the browser as a whole or with one of its pages. */
export type Session = {
  readonly id: string | undefined;
  /** Answers the command's result. Fails with the browser's own message. */
  send<Result = Parameters>(method: string, parameters?: Parameters): Promise<Result>;
  on<Parameters>(method: string, listener: (parameters: Parameters) => void): void;
  /** The conversation of this id. */
  sibling(id: string): Session;
};

export class Protocol {
  readonly browser: Session = this.session(undefined);
  #nextId = 1;
  #isOpen = true;
  #waiting = new Map<number, Waiting>();
  #listeners = new Map<string, Listener[]>();
  #received: Buffer[] = [];

  constructor(
    readonly output: Writable,
    input: Readable,
    readonly onGone: () => void,
  ) {
    input.on("data", (bytes: Buffer) => this.#receive(bytes));
    for (const pipe of [input, output]) {
      pipe.on("close", () => this.#end());
      pipe.on("error", () => this.#end());
    }
  }

  session(id: string | undefined): Session {
    return {
      id,
      sibling: (other) => this.session(other),
      send: (method, parameters = {}) =>
        new Promise((resolve, reject) => {
          if (!this.#isOpen) return reject(new BrowserGone());
          const message = { id: this.#nextId++, method, params: parameters, sessionId: id };
          this.#waiting.set(message.id, { session: id, resolve, reject });
          this.output.write(`${JSON.stringify(message)}\0`);
        }),
      on: (method, listener) => {
        const key = eventKey(method, id);
        this.#listeners.set(key, [...(this.#listeners.get(key) ?? []), listener as Listener]);
      },
    };
  }

  /** A page that is gone says nothing more, and answers nothing. */
  #endSession(id: string) {
    for (const key of this.#listeners.keys())
      if (key.endsWith(` ${id}`)) this.#listeners.delete(key);
    for (const [command, { session, reject }] of this.#waiting) {
      if (session !== id) continue;
      this.#waiting.delete(command);
      reject(new BrowserGone());
    }
  }

  #receive(bytes: Buffer) {
    let start = 0;
    for (let end = bytes.indexOf(0); end >= 0; end = bytes.indexOf(0, start)) {
      const message = Buffer.concat([...this.#received, bytes.subarray(start, end)]);
      this.#received = [];
      start = end + 1;
      this.#dispatch(JSON.parse(message.toString()) as Reply | Event);
    }
    if (start < bytes.length) this.#received.push(bytes.subarray(start));
  }

  #dispatch(message: Reply | Event) {
    if ("method" in message) {
      const { method, params, sessionId } = message;
      for (const listener of this.#listeners.get(eventKey(method, sessionId)) ?? [])
        listener(params as never);
      if (method === "Target.detachedFromTarget") this.#endSession(params.sessionId as string);
      return;
    }
    const waiting = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error) waiting?.reject(new Error(message.error.message));
    else waiting?.resolve(message.result as never);
  }

  #end() {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    for (const { reject } of this.#waiting.values()) reject(new BrowserGone());
    this.#waiting.clear();
    this.onGone();
  }
}

const eventKey = (method: string, session: string | undefined) => `${method} ${session ?? ""}`;
