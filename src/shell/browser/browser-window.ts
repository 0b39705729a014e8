// One window of the application: a page in a browser window that shows nothing of
// the browser.

import { Listeners } from "../listeners";
import type { AppWindow, Sender, WindowOptions } from "../shell";
import { keepBrowserOutScript, reportTo, type Report } from "./keep-browser-out";
import { channelScript, wayOut, type FromPage, type ToPage } from "./page-channel-script";
import { toLoadable, toPrivate, type Space } from "./private-addresses";
import { BrowserGone, type Session } from "./protocol";
import { systemWindow } from "../x11/system-window";

const apart = "zezavav"; // the world of the script that keeps the browser out
const longMessage = 64 * 1024; // characters; pages fetch longer ones, which is faster

/** Where the page finds the icon of its window. */
export const iconPath = "/window-icon";

/** The page in the browser, as soon as there is one. */
export type Attached = { browser: Session; page: Session; target: string };

export type WindowServices = {
  space: Space;
  attached: Promise<Attached>;
  receive(message: FromPage, sender: Sender): Promise<unknown>;
  /** Keeps a text for a page, which asks once for each of these paths. */
  keepForPage(text: string): string[];
};

type Frame = { id: string; parentId?: string; url: string };
type Context = { id: number; auxData?: { frameId?: string } };
type WindowPlace = { windowId: number; bounds: { windowState: string } };

/** The function in the page that takes our messages. A new page has a new one. */
type Receiver = { context: number; object: string };

export class BrowserWindow implements AppWindow {
  isOpen = true;
  isFullScreen = false;
  readonly #ready: Promise<Attached>;
  #page: Session | undefined;
  #home = ""; // the only address it may show, as the browser loads it
  #loading: { resolve(): void; reject(error: Error): void } | undefined;
  #isClosing = false;
  #ignoring = 0;
  #frames = new Map<string, Frame>();
  #contexts = new Map<number, string>(); // script world to frame
  #slices = new Map<number, string>();
  #receiver: Receiver | undefined;
  #closeRequests = new Listeners();
  #closed = new Listeners();
  #crashed = new Listeners();
  #fullScreen = new Listeners<boolean>();

  constructor(
    readonly options: WindowOptions,
    readonly services: WindowServices,
  ) {
    this.#ready = services.attached.then((attached) => this.#prepare(attached));
    this.#ready.catch(() => (this.isOpen = false)); // `load` says why it never opened
  }

  async #prepare(attached: Attached) {
    const { page } = attached;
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
    page.on("Page.loadEventFired", () => {
      if (this.#frames.get(attached.target)?.url === this.#home) this.#loading?.resolve();
    });
    page.on<{ type: string }>("Page.javascriptDialogOpening", ({ type }) => {
      const accept = type === "beforeunload" && this.#mayLeavePage();
      page.send("Page.handleJavaScriptDialog", { accept }).catch(() => {});
    });
    page.on("Inspector.targetCrashed", () => {
      this.#forgetPage();
      this.#loading?.reject(new Error("The window’s page failed while it was loading."));
      this.#crashed.call();
    });
    page.on<{ context: Context }>("Runtime.executionContextCreated", ({ context }) =>
      this.#contexts.set(context.id, context.auxData?.frameId ?? ""),
    );
    page.on<{ executionContextId: number }>("Runtime.executionContextDestroyed", (context) =>
      this.#forgetContext(context.executionContextId),
    );
    page.on("Runtime.executionContextsCleared", () => this.#forgetPage());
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
        if (name === reportTo) void this.#followFullScreen(JSON.parse(payload) as Report);
      },
    );
    page.on<{ exceptionDetails: { text: string; exception?: { description?: string } } }>(
      "Runtime.exceptionThrown",
      ({ exceptionDetails: { text, exception } }) =>
        console.error(`A page failed: ${exception?.description ?? text}`),
    );
    await Promise.all([
      page.send("Page.enable"),
      page.send("Inspector.enable"),
      page.send("Runtime.enable"),
      page.send("Runtime.addBinding", { name: wayOut }),
      page.send("Runtime.addBinding", { name: reportTo, executionContextName: apart }),
      page.send("Page.addScriptToEvaluateOnNewDocument", {
        source: channelScript(this.options.script ?? ""),
        includeCommandLineAPI: true, // whose `inspect` hands a function to us and to nobody else
      }),
      keepBrowserOut(page),
    ]);
    void this.#setSmallestSize();
    return attached;
  }

  async load(address: string) {
    const { page } = await this.#ready;
    const url = toLoadable(address, this.services.space);
    this.#home = url;
    const loaded = new Promise<void>((resolve, reject) => {
      this.#loading = { resolve, reject };
    });
    try {
      const { errorText } = await page.send<{ errorText?: string }>("Page.navigate", { url });
      if (errorText) throw new Error(`The window could not load its page (${errorText}).`);
      await loaded;
    } finally {
      loaded.catch(() => {});
      this.#loading = undefined;
    }
    await Promise.all([
      page.send("Page.resetNavigationHistory"),
      this.setTitle(this.options.title),
      this.options.icon && page.send("Runtime.evaluate", { expression: showIcon }),
      this.#ignoring > 0 && page.send("Input.setIgnoreInputEvents", { ignore: true }),
    ]);
  }

  async setTitle(title: string) {
    const { page } = await this.#ready;
    await page.send("Runtime.evaluate", {
      expression: `document.title = ${JSON.stringify(title)}`,
      // The browser asks before it closes a page only if somebody has used the page.
      userGesture: true,
    });
  }

  async focus() {
    const { browser, page, target } = await this.#ready;
    const place = await browser.send<WindowPlace>("Browser.getWindowForTarget", {
      targetId: target,
    });
    if (place.bounds.windowState === "minimized") await this.#setWindowState("normal");
    await page.send("Page.bringToFront");
  }

  async setFullScreen(fullScreen: boolean) {
    await this.#ready;
    const window = await systemWindow(this);
    if (window) await window.setFullScreen(fullScreen);
    else await this.#setWindowState(fullScreen ? "fullscreen" : "normal");
    this.#setFullScreen(fullScreen);
  }

  async setOnTop(onTop: boolean) {
    await this.#ready;
    await (await systemWindow(this))?.setOnTop(onTop);
  }

  ignoreInput() {
    if (this.#ignoring++ === 0) this.#tellIgnoring(true);
    let hasEnded = false;
    return () => {
      if (hasEnded) return;
      hasEnded = true;
      if (--this.#ignoring === 0) this.#tellIgnoring(false);
    };
  }

  send(name: string, value?: unknown) {
    this.#post({ kind: "message", name, value }, this.#receiver);
  }

  async close() {
    this.#isClosing = true;
    if (!this.isOpen) return;
    const closed = new Promise<void>((resolve) => this.#closed.add(resolve));
    const { browser, target } = await this.#ready;
    await browser.send("Target.closeTarget", { targetId: target });
    await closed;
  }

  onCloseRequest(listener: () => void) {
    this.#closeRequests.add(listener);
  }
  onClosed(listener: () => void) {
    this.#closed.add(listener);
  }
  onCrashed(listener: () => void) {
    this.#crashed.add(listener);
  }
  onFullScreen(listener: (isFullScreen: boolean) => void) {
    this.#fullScreen.add(listener);
  }

  /** The page in the browser is gone. */
  end() {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.#forgetPage();
    this.#loading?.reject(new BrowserGone());
    this.#closed.call();
  }

  /** The window shows its own page and no other. */
  mayShow(url: string) {
    return url === this.#home;
  }

  /** The person closes the window, or we do, or we load another page. */
  #mayLeavePage() {
    if (this.#isClosing || this.#loading) return true;
    if (this.#ignoring > 0) return false;
    return !this.#closeRequests.call();
  }

  /** In the pixels of the screen, of which a page's pixel may take several. */
  async #setSmallestSize() {
    const { smallestWidth = 0, smallestHeight = 0 } = this.options;
    await (await systemWindow(this))?.setSmallestSize(smallestWidth, smallestHeight);
  }

  async #setWindowState(windowState: string) {
    const { browser, target } = await this.#ready;
    const { windowId } = await browser.send<WindowPlace>("Browser.getWindowForTarget", {
      targetId: target,
    });
    await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState } });
  }

  /** The person can change it too, with the window manager. */
  async #followFullScreen({ isFullScreen, fillsScreen }: Report) {
    const isAlone = fillsScreen && (await (await systemWindow(this))?.isFullScreen());
    this.#setFullScreen(isFullScreen || isAlone === true);
  }

  #setFullScreen(isFullScreen: boolean) {
    if (isFullScreen === this.isFullScreen) return;
    this.isFullScreen = isFullScreen;
    this.#fullScreen.call(isFullScreen);
  }

  #tellIgnoring(ignore: boolean) {
    const page = this.#page;
    if (!page || !this.isOpen) return; // `load` says it to the page
    page
      .send("Input.setIgnoreInputEvents", { ignore })
      // The dialog took the keyboard with it.
      .then(async () => {
        if (!ignore) await page.send("Page.bringToFront");
      })
      .catch(() => {});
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
      window: this,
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

  #forgetPage() {
    this.#contexts.clear();
    this.#slices.clear();
    this.#receiver = undefined;
  }
}

/** Browsers show the page's icon as that of its window. */
const showIcon = `{
  const link = document.querySelector("link[rel=icon]") ?? document.createElement("link");
  link.rel = "icon";
  link.href = "${iconPath}";
  document.head.append(link);
}`;

/** In every frame, also in those that the browser keeps in processes of their own. */
async function keepBrowserOut(page: Session) {
  page.on<{ sessionId: string; targetInfo: { type: string } }>(
    "Target.attachedToTarget",
    ({ sessionId, targetInfo }) => {
      if (targetInfo.type === "iframe") keepBrowserOut(page.sibling(sessionId)).catch(() => {});
    },
  );
  await Promise.all([
    page.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
    }),
    page.send("Page.addScriptToEvaluateOnNewDocument", {
      source: keepBrowserOutScript(),
      worldName: apart,
      runImmediately: true,
    }),
  ]);
}
