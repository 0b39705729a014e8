// One window of the application: a page in a browser window that shows nothing of
// the browser.

import { setTimeout as pause } from "node:timers/promises";
import { numberLanguage, userLanguage } from "../../core/model/user-language";
import { Listeners } from "../listeners";
import type { AppWindow, ClipboardKey, WindowOptions } from "../shell";
import {
  keepBrowserOutScript,
  reportTo,
  type FrameReport,
  type Point,
  type Report,
} from "./keep-browser-out";
import { toLoadable, type Space } from "./private-addresses";
import { BrowserGone, type Session } from "./protocol";
import { systemWindow } from "../x11/system-window";
import { WindowChannel, type ChannelServices } from "./window-channel";

const apart = "zezavav"; // the world of the script that keeps the browser out

/** Where the page finds the icon of its window. */
export const iconPath = "/window-icon";

/** The page in the browser, as soon as there is one. */
export type Attached = { browser: Session; page: Session; target: string };

type WindowServices = ChannelServices & {
  space: Space;
  /** What it shows until it is given a page. */
  opening: string;
  attached: Promise<Attached>;
};

type Area = { left: number; top: number; width: number; height: number };
type Bounds = { windowState: string } | Partial<Area>;
type WindowPlace = { windowId: number; bounds: { windowState: string } & Area };

export class BrowserWindow implements AppWindow {
  isOpen = true;
  isFullScreen = false;
  /** All is in place that goes ahead of the page, which is kept back until then. */
  readonly ready: Promise<Attached>;
  readonly #channel: WindowChannel;
  #page: Session | undefined;
  #placed: Promise<void> | undefined; // once: then it is where the person wants it
  #home: string; // the only address it may show, as the browser loads it
  #loading: { resolve(): void; reject(error: Error): void } | undefined;
  #isClosing = false;
  #ignoring = 0;
  #closeRequests = new Listeners();
  #closed = new Listeners();
  #crashed = new Listeners();
  #fullScreen = new Listeners<boolean>();
  #lastFrame: Session | undefined; // the innermost, in which a shown PDF stands

  constructor(
    readonly options: WindowOptions,
    readonly services: WindowServices,
  ) {
    this.#home = services.opening;
    this.#channel = new WindowChannel(this, services);
    this.ready = services.attached.then((attached) => this.#prepare(attached));
    this.ready.catch(() => (this.isOpen = false)); // `load` says why it never opened
  }

  async #prepare(attached: Attached) {
    const { page } = attached;
    this.#page = page;
    page.on("Page.loadEventFired", () => {
      if (this.#channel.addressIn(attached.target) === this.#home) this.#loading?.resolve();
    });
    page.on<{ type: string }>("Page.javascriptDialogOpening", ({ type }) => {
      const accept = type === "beforeunload" && this.#mayLeavePage();
      page.send("Page.handleJavaScriptDialog", { accept }).catch(() => {});
    });
    page.on("Inspector.targetCrashed", () => {
      this.#channel.forgetPage();
      this.#loading?.reject(new Error("The window’s page failed while it was loading."));
      this.#crashed.call();
    });
    page.on<{ name: string; payload: string }>("Runtime.bindingCalled", ({ name, payload }) => {
      if (name === reportTo) void this.#followFullScreen(JSON.parse(payload) as Report);
    });
    page.on<{ exceptionDetails: { text: string; exception?: { description?: string } } }>(
      "Runtime.exceptionThrown",
      ({ exceptionDetails: { text, exception } }) =>
        console.error(`A page failed: ${exception?.description ?? text}`),
    );
    const prepared = Promise.all([
      page.send("Inspector.enable"),
      hearReports(page),
      this.#channel.open(page, this.options.script),
      writeAsUsual(page),
      keepBrowserOut(
        page,
        (frame, parent) => {
          this.#lastFrame = frame;
          if (parent !== page) this.#followEndOf(frame);
        },
        (report, frame) => followFrame(page, frame, report),
      ),
    ]);
    // The browser keeps the order of what it is told, so the page can be on its way by now.
    if (!this.#loading) page.send("Page.navigate", { url: this.#home }).catch(() => {});
    await prepared;
    void this.#setSmallestSize();
    return attached;
  }

  /** Of a shown PDF, which has a process of its own. Only grey would be left of its pages. */
  #followEndOf(pdf: Session) {
    pdf.on("Inspector.targetCrashed", () => this.#crashed.call());
    pdf.send("Inspector.enable").catch(() => {}); // the page has just gone
  }

  async load(address: string) {
    const url = toLoadable(address, this.services.space);
    this.#home = url;
    const loaded = new Promise<void>((resolve, reject) => {
      this.#loading = { resolve, reject };
    });
    loaded.catch(() => {}); // it may fail before anybody waits for it
    try {
      const attached = await this.services.attached;
      const { page } = attached;
      const { errorText } = await page.send<{ errorText?: string }>("Page.navigate", { url });
      if (errorText) throw new Error(`The window could not load its page (${errorText}).`);
      this.#placed ??= giveItsPlace(attached, this.options);
      await Promise.all([loaded, this.#placed, this.ready]);
    } finally {
      this.#loading = undefined;
    }
    const { page } = await this.ready;
    await Promise.all([
      page.send("Page.resetNavigationHistory"),
      this.setTitle(this.options.title),
      this.options.icon && page.send("Runtime.evaluate", { expression: showIcon }),
      this.#ignoring > 0 && page.send("Input.setIgnoreInputEvents", { ignore: true }),
    ]);
  }

  async setTitle(title: string) {
    const { page } = await this.ready;
    await page.send("Runtime.evaluate", {
      expression: `document.title = ${JSON.stringify(title)}`,
      // The browser asks before it closes a page only if somebody has used the page.
      userGesture: true,
    });
  }

  async focus() {
    const attached = await this.ready;
    const { bounds } = await placeOf(attached);
    if (bounds.windowState === "minimized") await setBounds(attached, { windowState: "normal" });
    await attached.page.send("Page.bringToFront");
  }

  async setFullScreen(fullScreen: boolean) {
    const attached = await this.ready;
    const window = await systemWindow(this);
    if (window) await window.setFullScreen(fullScreen);
    else await setBounds(attached, { windowState: fullScreen ? "fullscreen" : "normal" });
    this.#setFullScreen(fullScreen);
  }

  async setOnTop(onTop: boolean) {
    await this.ready;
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

  async printPdf(name: string) {
    const { page } = await this.ready;
    const pdf = await this.#shownPdf();
    await this.setTitle(name); // which the browser gives to the printer
    const printed = pdf.send("Runtime.evaluate", {
      expression: `new Promise((end) => addEventListener("afterprint", () => end(), { once: true }))`,
      awaitPromise: true,
    });
    try {
      await Promise.all([
        printed,
        page.send("Runtime.evaluate", { expression: "frames[0].print()" }),
      ]);
    } finally {
      // The PDF goes a moment before its window: whoever hears of it finds the window closed.
      await this.setTitle(this.options.title);
    }
  }

  /** The viewer hears only the mouse wheel with Ctrl, and keeps what is below the pointer. */
  async zoomPdf(factor: number) {
    const pdf = await this.#shownPdf();
    const wheel = { type: "mouseWheel", x: 0, y: 0, deltaX: 0, deltaY: -100 * Math.log(factor) };
    await pdf.send("Input.dispatchMouseEvent", { ...wheel, modifiers: 2 }); // Ctrl
  }

  /** The browser's viewer needs a moment after the page has loaded. */
  async #shownPdf(): Promise<Session> {
    const expression = `location.protocol === "https:" && document.readyState === "complete"`;
    while (this.isOpen) {
      const frame = this.#lastFrame;
      const answer = await frame
        ?.send<{ result: { value: boolean } }>("Runtime.evaluate", { expression })
        .catch(() => undefined); // it has just been replaced
      if (frame && answer?.result.value) return frame;
      await pause(50);
    }
    throw new BrowserGone();
  }

  async press(key: ClipboardKey) {
    const { page } = await this.ready;
    const letter = { cut: "x", copy: "c", paste: "v" }[key];
    const event = {
      key: letter,
      code: `Key${letter.toUpperCase()}`,
      windowsVirtualKeyCode: letter.toUpperCase().charCodeAt(0),
      modifiers: 2, // Ctrl
    };
    await page.send("Input.dispatchKeyEvent", { type: "rawKeyDown", ...event });
    await page.send("Input.dispatchKeyEvent", { type: "keyUp", ...event });
  }

  send(name: string, value?: unknown) {
    return this.#channel.send(name, value);
  }

  async close() {
    this.#isClosing = true;
    if (!this.isOpen) return;
    const closed = new Promise<void>((resolve) => this.#closed.add(resolve));
    const { browser, target } = await this.ready;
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
    this.#channel.forgetPage();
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
}

/** Browsers know only the language of their own words, and many come with English alone. */
async function writeAsUsual(page: Session) {
  await Promise.all([
    // It holds for all pages of a process: where another window has set it, it is set.
    page.send("Emulation.setLocaleOverride", { locale: userLanguage }).catch(() => {}),
    page.send("Page.addScriptToEvaluateOnNewDocument", {
      source: `languageOfNumbers = "${numberLanguage}"`,
    }),
  ]);
}

function placeOf({ browser, target }: Attached): Promise<WindowPlace> {
  return browser.send<WindowPlace>("Browser.getWindowForTarget", { targetId: target });
}

async function setBounds(attached: Attached, bounds: Bounds) {
  const { windowId } = await placeOf(attached);
  await attached.browser.send("Browser.setWindowBounds", { windowId, bounds });
}

async function screenOf({ page }: Attached): Promise<Area> {
  const { result } = await page.send<{ result: { value: Area } }>("Runtime.evaluate", {
    expression: `({ left: screen.availLeft, top: screen.availTop,
      width: screen.availWidth, height: screen.availHeight })`,
    returnByValue: true,
  });
  return result.value;
}

/**
 * In its own size, which browsers give the first window alone, and within the screen: what
 * lay beyond the edge of a small one could be neither seen nor clicked.
 */
async function giveItsPlace(attached: Attached, { width, height }: WindowOptions) {
  const [{ bounds }, screen] = await Promise.all([
    placeOf(attached),
    // Of the page before it, which may be leaving, the browser takes no more questions.
    screenOf(attached).catch(() => screenOf(attached)),
  ]);
  if (bounds.windowState !== "normal") return; // the window manager fills the screen with it
  const size = { width: Math.min(width, screen.width), height: Math.min(height, screen.height) };
  const left = Math.min(bounds.left, screen.left + screen.width - size.width);
  const top = Math.min(bounds.top, screen.top + screen.height - size.height);
  // Where it is whole, it stays where the window manager has put it.
  const isMoved = left !== bounds.left || top !== bounds.top;
  if (!isMoved && size.width === bounds.width && size.height === bounds.height) return;
  await setBounds(attached, { ...size, ...(isMoved && { left, top }) }).catch(() => {}); // it does so by now
}

/** Browsers show the page's icon as that of its window. */
const showIcon = `{
  const link = document.querySelector("link[rel=icon]") ?? document.createElement("link");
  link.rel = "icon";
  link.href = "${iconPath}";
  document.head.append(link);
}`;

/** Of the script that keeps the browser out. */
async function hearReports(frame: Session) {
  await Promise.all([
    frame.send("Runtime.enable"),
    // Or the call stack would be noted with all that is thrown, also where it is caught.
    frame.send("Runtime.setMaxCallStackSizeToCapture", { size: 0 }),
    frame.send("Runtime.addBinding", { name: reportTo, executionContextName: apart }),
  ]);
}

/** Of a letter in the page, or of a PDF, which is a frame within frames. */
function followFrame(page: Session, frame: Session, report: FrameReport) {
  const follow = () => {
    if (report === "stands") return giveKeyboardTo(frame, page);
    return "key" in report ? pressIn(page, report) : openMenuIn(page, report);
  };
  follow().catch(() => {}); // the page has just gone
}

/** Its keys turn pages from the beginning on, unless the person is elsewhere in the page. */
async function giveKeyboardTo(pdf: Session, page: Session) {
  const { result } = await page.send<{ result: { value: boolean } }>("Runtime.evaluate", {
    expression: "document.activeElement === document.body",
  });
  if (result.value) await pdf.send("Runtime.evaluate", { expression: "focus()" });
}

/** Tells the page of a shortcut that it can't hear itself. */
async function pressIn(page: Session, key: object) {
  const event = JSON.stringify({ ...key, bubbles: true, cancelable: true });
  const expression = `document.dispatchEvent(new KeyboardEvent("keydown", ${event}))`;
  await page.send("Runtime.evaluate", { expression });
}

/** As if the page had heard the click in its frame, which has the keyboard since. */
async function openMenuIn(page: Session, point: Point) {
  const expression = `{
    const { x, y } = ${JSON.stringify(point)};
    const frame = document.activeElement;
    const { left, top } = frame.getBoundingClientRect();
    const place = { clientX: left + x, clientY: top + y, button: 2 };
    frame.dispatchEvent(new MouseEvent("contextmenu", { ...place, bubbles: true, cancelable: true }));
  }`;
  await page.send("Runtime.evaluate", { expression });
}

/** In every frame, also in those that the browser keeps in processes of their own. */
async function keepBrowserOut(
  page: Session,
  onFrame: (frame: Session, parent: Session) => void,
  onReport: (report: FrameReport, frame: Session) => void,
) {
  page.on<{ sessionId: string; targetInfo: { type: string } }>(
    "Target.attachedToTarget",
    ({ sessionId, targetInfo }) => {
      if (targetInfo.type !== "iframe") return;
      const frame = page.sibling(sessionId);
      onFrame(frame, page);
      frame.on<{ payload: string }>("Runtime.bindingCalled", ({ payload }) =>
        onReport(JSON.parse(payload) as FrameReport, frame),
      );
      Promise.all([hearReports(frame), keepBrowserOut(frame, onFrame, onReport)]).catch(() => {});
    },
  );
  await Promise.all([
    page.send("Page.enable"), // without it, the script runs only in what the frame shows by now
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
