// The main process's end of the channel to one window's page. It knows who in the page
// speaks: messages come from script worlds, each of which belongs to a frame.

import type { AppWindow, Sender } from "../shell";
import { channelScript, wayOut, type FromPage, type ToPage } from "./page-channel-script";
import { toPrivate } from "./private-addresses";
import type { Session } from "./protocol";

const longMessage = 64 * 1024; // characters; pages fetch longer ones, which is faster

export type ChannelServices = {
  receive(message: FromPage, sender: Sender): Promise<unknown>;
  /** Keeps a text for a page, which asks once for each of these paths. */
  keepForPage(text: string): string[];
};

type Frame = { id: string; parentId?: string; url: string };
type Context = { id: number; auxData?: { frameId?: string } };

/** The function in the page that takes our messages. A new page has a new one. */
type Receiver = { context: number; object: string };

export class WindowChannel {
  #page: Session | undefined;
  #frames = new Map<string, Frame>();
  #contexts = new Map<number, string>(); // script world to frame
  #slices = new Map<number, string>();
  #receiver: Receiver | undefined;

  constructor(
    readonly window: AppWindow,
    readonly services: ChannelServices,
  ) {}

  /** `script` runs before the page's own scripts and finds the channel. */
  async open(page: Session, script = ""): Promise<void> {
    this.#page = page;
    page.on<{ frame: Frame }>("Page.frameNavigated", ({ frame }) =>
      this.#frames.set(frame.id, frame),
    );
    page.on<{ frameId: string; url: string }>(
      "Page.navigatedWithinDocument",
      ({ frameId, url }) => {
        const frame = this.#frames.get(frameId);
        if (frame) this.#frames.set(frameId, { ...frame, url });
      },
    );
    page.on<{ context: Context }>("Runtime.executionContextCreated", ({ context }) =>
      this.#contexts.set(context.id, context.auxData?.frameId ?? ""),
    );
    page.on<{ executionContextId: number }>("Runtime.executionContextDestroyed", (context) =>
      this.#forgetContext(context.executionContextId),
    );
    page.on("Runtime.executionContextsCleared", () => this.forgetPage());
    page.on<{ executionContextId: number; object: { objectId: string } }>(
      "Runtime.inspectRequested",
      ({ executionContextId: context, object }) => {
        this.#receiver = { context, object: object.objectId };
      },
    );
    page.on<{ name: string; payload: string; executionContextId: number }>(
      "Runtime.bindingCalled",
      ({ name, payload, executionContextId }) => {
        if (name === wayOut) this.#receiveSlice(payload, executionContextId);
      },
    );
    await Promise.all([
      page.send("Runtime.addBinding", { name: wayOut }),
      page.send("Page.addScriptToEvaluateOnNewDocument", {
        source: channelScript(script),
        includeCommandLineAPI: true, // whose `inspect` hands a function to us and to nobody else
      }),
    ]);
  }

  /** What a frame shows, as the browser loads it. */
  addressIn(frame: string): string | undefined {
    return this.#frames.get(frame)?.url;
  }

  send(name: string, value?: unknown): boolean {
    this.#post({ kind: "message", name, value }, this.#receiver);
    return this.#receiver !== undefined;
  }

  /** Until a new page has its function in place, nothing is sent. */
  forgetPage() {
    this.#contexts.clear();
    this.#slices.clear();
    this.#receiver = undefined;
  }

  #post(message: ToPage, receiver: Receiver | undefined) {
    if (!receiver || receiver !== this.#receiver) return;
    const text = JSON.stringify(message);
    const waiting = (): ToPage => ({ kind: "waiting", paths: this.services.keepForPage(text) });
    this.#page!.send("Runtime.callFunctionOn", {
      objectId: receiver.object,
      functionDeclaration: "function (text) { this(text); }",
      arguments: [{ value: text.length > longMessage ? JSON.stringify(waiting()) : text }],
      silent: true,
    }).catch(() => {}); // the page has just gone
  }

  #receiveSlice(slice: string, context: number) {
    const text = (this.#slices.get(context) ?? "") + slice.slice(1);
    if (slice.startsWith("+")) {
      this.#slices.set(context, text);
      return;
    }
    this.#slices.delete(context);
    void this.#receive(JSON.parse(text) as FromPage, context);
  }

  async #receive(message: FromPage, context: number) {
    const frame = this.#frames.get(this.#contexts.get(context) ?? "");
    const receiver = this.#receiver;
    const sender: Sender = {
      window: this.window,
      address: toPrivate(frame?.url.replace(/#.*$/s, "") ?? "")?.address ?? "",
      isTopFrame: frame !== undefined && frame.parentId === undefined,
    };
    const { id } = message as { id: number };
    try {
      const value = await this.services.receive(message, sender);
      if (message.kind === "request") this.#post({ kind: "answer", id, value }, receiver);
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      if (message.kind === "request") this.#post({ kind: "failure", id, message: text }, receiver);
      else console.error(error);
    }
  }

  #forgetContext(context: number) {
    this.#contexts.delete(context);
    this.#slices.delete(context);
    if (this.#receiver?.context === context) this.#receiver = undefined;
  }
}
