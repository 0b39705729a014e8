// The page's end of the channel. The function is sent to the page as text and runs
// there before the page's own scripts, so it may use nothing from outside itself.

import type { PageChannel } from "../shell";

/** What travels to the main process, as the JSON of one of these. */
export type FromPage =
  | { kind: "request"; id: number; name: string; value?: unknown }
  | { kind: "message"; name: string; value?: unknown };

/** And what comes back. */
export type ToPage =
  | { kind: "answer"; id: number; value?: unknown }
  | { kind: "failure"; id: number; message: string }
  | { kind: "message"; name: string; value?: unknown }
  /** The JSON is long and waits at these paths, a piece at each. */
  | { kind: "waiting"; paths: string[] };

/** The name under which the browser gives the page its way out, until the script takes it. */
export const wayOut = "tamwickWayOut";

/** `script` finds the channel under the name `pageChannel`. */
export function channelScript(script: string): string {
  const arguments_ = [`"${wayOut}"`, "inspect", `function (pageChannel) {${script}\n}`];
  return `(${installChannel})(${arguments_.join(", ")});`;
}

type PageWindow = Record<string, unknown> & {
  top: unknown;
  fetch(path: string): Promise<Response>;
  Response: typeof Response;
  DecompressionStream: typeof DecompressionStream;
  MessageChannel: new () => {
    port1: { onmessage: (() => void) | null };
    port2: { postMessage(value: null): void };
  };
};

function installChannel(
  wayOut: string,
  handToMainProcess: (receive: (text: string) => void) => void,
  script: (pageChannel: PageChannel) => void,
) {
  const page = globalThis as unknown as PageWindow;
  const send = page[wayOut] as (text: string) => void;
  delete page[wayOut];
  page.open = () => null; // only the application opens windows
  if (page.top !== page) return;

  const sliceLength = 256 * 1024; // characters; the page can react to keys between two slices
  const { parse, stringify } = JSON;
  const fetch = page.fetch.bind(page);
  const { Response, DecompressionStream } = page;
  const tasks = new page.MessageChannel();

  const outgoing: string[] = [];
  let isSending = false;

  async function sendOn() {
    isSending = true;
    for (let text = outgoing.shift(); text !== undefined; text = outgoing.shift()) {
      for (let start = 0; start < text.length;) {
        let end = Math.min(start + sliceLength, text.length);
        // Both halves of a surrogate pair go together, or each would be lost.
        if (end < text.length && /[\uD800-\uDBFF]/.test(text[end - 1])) end--;
        const isLast = end === text.length;
        send((isLast ? "." : "+") + text.slice(start, end));
        start = end;
        if (!isLast)
          await new Promise<void>((resolve) => {
            tasks.port1.onmessage = () => resolve();
            tasks.port2.postMessage(null);
          });
      }
    }
    isSending = false;
  }

  function post(message: FromPage) {
    outgoing.push(stringify(message));
    if (!isSending) void sendOn();
  }

  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, Set<{ call(value: unknown): void }>>();
  const incoming: (ToPage | Promise<ToPage>)[] = [];
  let isReading = false;
  let lastId = 0;

  function deliver(message: ToPage) {
    if (message.kind === "message") {
      for (const listener of [...(listeners.get(message.name) ?? [])])
        try {
          listener.call(message.value);
        } catch (error) {
          console.error(error); // one listener's failure is not the others'
        }
    } else if (message.kind !== "waiting") {
      const request = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.kind === "answer") request?.resolve(message.value);
      else request?.reject(new Error(message.message));
    }
  }

  async function fetchPiece(path: string): Promise<ArrayBuffer> {
    const response = await fetch(path);
    if (!path.endsWith(".deflated")) return response.arrayBuffer();
    const unpacked = response.body!.pipeThrough(new DecompressionStream("deflate-raw"));
    return new Response(unpacked).arrayBuffer();
  }

  async function fetchMessage(paths: string[]): Promise<ToPage> {
    const decoder = new TextDecoder();
    let text = "";
    for (const path of paths) text += decoder.decode(await fetchPiece(path), { stream: true });
    return parse(text);
  }

  /** Long messages are fetched; the later ones wait for them, and come even if that fails. */
  async function readOn() {
    isReading = true;
    for (let next = incoming.shift(); next; next = incoming.shift())
      try {
        deliver(next instanceof Promise ? await next : next);
      } catch (error) {
        console.error(error);
      }
    isReading = false;
  }

  handToMainProcess((text) => {
    const message: ToPage = parse(text);
    incoming.push(message.kind === "waiting" ? fetchMessage(message.paths) : message);
    if (!isReading) void readOn();
  });

  script({
    request: (name, value) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        post({ kind: "request", id, name, value });
        waiting.set(id, { resolve, reject });
      }),
    send: (name, value) => post({ kind: "message", name, value }),
    on(name, callback) {
      const listener = { call: callback };
      listeners.set(name, (listeners.get(name) ?? new Set()).add(listener));
      return () => void listeners.get(name)?.delete(listener);
    },
  });
}
