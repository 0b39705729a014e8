// The browser behind the application's windows. It starts with the first window and
// ends with the last one.

import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { createServer, type AddressInfo, type Server } from "node:net";
import type { AddressAnswer, AddressHandler, AppWindow, Sender, WindowOptions } from "../shell";
import { answerRequests, type AskedBy } from "./answer-requests";
import {
  findNobody,
  openInRunningBrowser,
  startBrowser,
  type BrowserProcess,
} from "./browser-process";
import { BrowserWindow, iconPath, type Attached } from "./browser-window";
import { explainFailedStart } from "./explain-failed-start";
import { LongMessages } from "./long-messages";
import type { FromPage } from "./page-channel-script";
import { prepareProfile } from "./prepare-profile";
import { toLoadable, type Space } from "./private-addresses";
import { BrowserGone } from "./protocol";
import { markWindow } from "../x11/system-window";

/** Begins the name of a window in its first address, by which all sides know it. */
const windowMark = "tamwick-window=";

type OpenWindow = {
  window: BrowserWindow;
  target?: string;
  session?: string;
  attach(attached: Attached): void;
  fail(error: Error): void;
};

type TargetInfo = { targetId: string; type: string; url: string };

export class Browser {
  answerAddresses: AddressHandler = async () => ({ status: 404, body: "Not found" });
  #windows = new Map<string, OpenWindow>(); // by a name that each carries in its first address
  #longMessages = new LongMessages();
  #process: Promise<BrowserProcess> | undefined;
  #windowCount = 0;

  constructor(
    readonly profile: string,
    readonly receive: (message: FromPage, sender: Sender) => Promise<unknown>,
  ) {}

  openWindow(options: WindowOptions): AppWindow {
    const name = `w${++this.#windowCount}`;
    let attach!: OpenWindow["attach"];
    let fail!: OpenWindow["fail"];
    const window = new BrowserWindow(options, {
      space: options.answerAddresses ? name : "",
      opening: openingAddress(name),
      attached: new Promise((resolve, reject) => ([attach, fail] = [resolve, reject])),
      receive: this.receive,
      keepForPage: (text) => this.#longMessages.keep(text),
    });
    this.#windows.set(name, { window, attach, fail });
    markWindow(window, `${windowMark}${name};`);
    window.onClosed(() => this.#windows.delete(name));
    this.#launch(name, options).catch((error: Error) => {
      if (!(error instanceof BrowserGone)) fail(error); // `#endWindows` knows more
    });
    return window;
  }

  async end() {
    const running = await this.#process?.catch(() => undefined);
    await running?.end();
  }

  async #launch(name: string, options: WindowOptions) {
    const arguments_ = [
      `--app=${openingAddress(name)}`,
      `--window-size=${options.width},${options.height}`,
      "--class=tamwick-zezavav", // desktops would else group it with the user's own browser
    ];
    if (this.#process) {
      await this.#process;
      await openInRunningBrowser(this.profile, arguments_);
    } else {
      this.#process = this.#start(arguments_);
      await this.#process;
    }
  }

  async #start(arguments_: string[]) {
    await prepareProfile(this.profile);
    const silence = await silentServer();
    arguments_.push(findNobody(`MAP ${openingHost} ${addressOf(silence)}`));
    const running = startBrowser(this.profile, arguments_, () => void this.#endWindows());
    const { browser } = running.protocol;
    browser.on<{ sessionId: string; targetInfo: TargetInfo }>(
      "Target.attachedToTarget",
      ({ sessionId, targetInfo }) => this.#attach(running, sessionId, targetInfo),
    );
    browser.on<{ sessionId: string }>("Target.detachedFromTarget", ({ sessionId }) => {
      [...this.#windows.values()].find(({ session }) => session === sessionId)?.window.end();
    });
    await Promise.all([
      answerRequests(browser, {
        handlerOf: (space) => this.#handlerOf(space),
        mayLoad: (url, asked) => {
          silence.close(); // from now on, all pages are asked for here
          return this.#mayLoad(url, asked);
        },
      }),
      browser.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
      }),
    ]);
    return running;
  }

  #attach({ protocol }: BrowserProcess, session: string, { targetId, type, url }: TargetInfo) {
    const { browser } = protocol;
    const entry = this.#windows.get(nameIn(url));
    if (type === "page" && entry) {
      Object.assign(entry, { session, target: targetId });
      entry.attach({ browser, page: protocol.session(session), target: targetId });
    } else if (type === "page") {
      // Nothing but the application opens windows.
      browser.send("Target.closeTarget", { targetId }).catch(() => {});
    }
  }

  async #endWindows() {
    this.#process = undefined;
    const windows = [...this.#windows.values()];
    this.#windows.clear();
    for (const { window, target } of windows) if (target) window.end();
    if (windows.every(({ target }) => target)) return;
    const reason = await explainFailedStart();
    for (const { fail } of windows) fail(reason);
  }

  /** A page is asked for before its window is ready for it, and comes when it is. */
  async #mayLoad(url: string, { frame, isDocument }: AskedBy): Promise<boolean> {
    const owner =
      this.#windows.get(nameIn(url)) ??
      [...this.#windows.values()].find(({ target }) => target === frame);
    if (!owner || !isDocument) return true;
    await owner.window.ready;
    return owner.window.mayShow(url);
  }

  #handlerOf(space: Space): AddressHandler {
    const options = this.#windows.get(space)?.window.options;
    const handler = options?.answerAddresses ?? this.answerAddresses;
    return async (request) => {
      const { pathname } = new URL(request.address);
      const opening = this.#windows.get(nameIn(pathname));
      if (opening) return openingPage(opening.window.options);
      const piece = this.#longMessages.take(pathname);
      if (piece) return { status: 200, body: await piece };
      if (pathname === iconPath) return this.#icon();
      return handler(request);
    };
  }

  async #icon(): Promise<AddressAnswer> {
    const file = [...this.#windows.values()].find(({ window }) => window.options.icon);
    if (!file) return { status: 404 };
    return {
      status: 200,
      headers: { "content-type": "image/png" },
      body: await readFile(file.window.options.icon!),
    };
  }
}

/**
 * Takes calls and says nothing. A browser that starts looks for its first page before we can
 * answer it. While it waits, it makes a process for pages of this site, and is given the right one.
 * An error page would be in the way of that.
 */
async function silentServer(): Promise<Server> {
  // What callers say is read, or their end would go unnoticed.
  const server = createServer((caller) =>
    caller
      .on("error", () => {})
      .resume()
      .unref(),
  );
  server.listen(0, "127.0.0.1").unref();
  await once(server, "listening");
  return server;
}

const addressOf = (server: Server) => `127.0.0.1:${(server.address() as AddressInfo).port}`;

const openingAddress = (name: string) => toLoadable(`tamwick://opening/${windowMark}${name};`);
const openingHost = new URL(openingAddress("")).host;

function openingPage({ title, colour, openingText = "" }: WindowOptions): AddressAnswer {
  const style = `background:${colour};font:16px system-ui,sans-serif;color:#52606d;display:grid;place-content:center;height:100vh;margin:0`;
  return {
    status: 200,
    headers: { "content-type": "text/html; charset=utf-8" },
    body: `<title>${asHtml(title)}</title><body style="${style}">${asHtml(openingText)}`,
  };
}

const nameIn = (address: string) => address.split(windowMark)[1]?.split(";")[0] ?? "";

const asHtml = (text: string) =>
  text.replace(/[&<"]/g, (character) => `&#${character.charCodeAt(0)};`);
