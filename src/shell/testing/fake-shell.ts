// A platform without windows, for tests. It remembers what it was asked for, and
// the test plays the person, the pages and the system.

import path from "node:path";
import type {
  AddressAnswer,
  AddressHandler,
  AppWindow,
  Dialogs,
  PrintPage,
  Sender,
  Shell,
  WindowOptions,
} from "../shell";
import { Listeners } from "../listeners";
import { pictures } from "../pictures";

type DialogKind = Exclude<keyof Dialogs, "closeAll">;
type Shown<Kind extends DialogKind> = Parameters<Dialogs[Kind]>[0];
type Answer<Kind extends DialogKind> = Awaited<ReturnType<Dialogs[Kind]>>;

type FakeShell<Handover = unknown> = Shell<Handover> & {
  windows: FakeWindow[];
  /** Every dialog that was shown, in order. */
  shownDialogs: { kind: DialogKind; options: Shown<DialogKind> }[];
  /** Web addresses and paths handed to other programs. */
  opened: string[];
  hasQuit: boolean;
  credentialsAreUnlocked: boolean;

  /**
   * The person's answer to the next dialog that has none yet. An `Error` stands for a
   * dialog that could not be shown. A dialog without an answer fails.
   */
  answerDialog<Kind extends DialogKind>(
    kind: Kind,
    answer: Answer<Kind> | Error | ((options: Shown<Kind>) => Answer<Kind> | Promise<Answer<Kind>>),
  ): void;
  /** Another start on the same data directory. */
  startAgain(handover: Handover): void;
  /** Log-out or a signal. */
  requestEnd(): void;
  /** What a page's `request` gets. Without a sender it comes from the first window's own page. */
  request(name: string, value?: unknown, sender?: Partial<Sender>): Promise<unknown>;
  /** A page's `send`. */
  message(name: string, value?: unknown, sender?: Partial<Sender>): void;
  /** What a page gets from a private address. */
  fetch(
    address: string,
    request?: { method?: string; headers?: Record<string, string>; window?: FakeWindow },
  ): Promise<AddressAnswer | "refused">;
  /** Plays the next hidden page. */
  printPage?: PrintPage;
};

export function fakeShell<Handover = unknown>(folder: string): FakeShell<Handover> {
  const requests = new Map<string, (value: unknown, sender: Sender) => unknown>();
  const listeners = new Map<string, (value: unknown, sender: Sender) => void>();
  const answers: { kind: DialogKind; answer: unknown }[] = [];
  const standing: ((reason: Error) => void)[] = [];
  const secondStarts = new Listeners<Handover>(true);
  const endRequests = new Listeners();
  let answerAddresses: AddressHandler = async () => ({ status: 404, body: "Not found" });

  async function show<Kind extends DialogKind>(
    kind: Kind,
    options: Shown<Kind>,
  ): Promise<Answer<Kind>> {
    shell.shownDialogs.push({ kind, options });
    const prepared = answers.shift();
    if (prepared?.kind !== kind)
      throw new Error(
        `The test has no answer for this dialog (${kind}): ${JSON.stringify({ ...options, window: undefined })}`,
      );
    const release = options.window?.ignoreInput();
    try {
      const { answer } = prepared;
      if (answer instanceof Error) throw answer;
      if (typeof answer !== "function") return answer as Answer<Kind>;
      const closed = new Promise<never>((_, reject) => standing.push(reject));
      return await Promise.race([answer(options) as Answer<Kind>, closed]);
    } finally {
      release?.();
    }
  }

  const senderOf = (sender: Partial<Sender> = {}): Sender => {
    const window = sender.window ?? shell.windows[0];
    if (!window) throw new Error("No window is open that could send this.");
    return { window, address: (window as FakeWindow).address, isTopFrame: true, ...sender };
  };

  const shell: FakeShell<Handover> = {
    dataDirectory: path.join(folder, "data"),
    documentsDirectory: path.join(folder, "documents"),
    windows: [],
    shownDialogs: [],
    opened: [],
    hasQuit: false,
    credentialsAreUnlocked: true,

    onSecondStart: (listener) => secondStarts.add(listener),
    endHandovers: () => {},
    onEndRequest: (listener) => endRequests.add(listener),
    async quit() {
      await Promise.all(shell.windows.map((window) => window.close()));
      shell.hasQuit = true;
    },

    openWindow(options) {
      const window = new FakeWindow(options);
      shell.windows.push(window);
      window.onClosed(() => {
        shell.windows = shell.windows.filter((open) => open !== window);
      });
      return window;
    },
    answerAddresses: (handler) => {
      answerAddresses = handler;
    },
    async openPrintPage() {
      if (!shell.printPage) throw new Error("The test has no hidden page.");
      return shell.printPage;
    },

    messages: {
      onRequest: (name, handler) => void requests.set(name, handler),
      onMessage: (name, listener) => void listeners.set(name, listener),
    },
    dialogs: {
      chooseFiles: (options) => show("chooseFiles", options),
      chooseTarget: (options) => show("chooseTarget", options),
      ask: (options) => show("ask", options),
      showError: (options) => show("showError", options),
      closeAll: () => standing.splice(0).forEach((close) => close(new Error("It was closed."))),
    },
    credentials: {
      isAvailable: async () => shell.credentialsAreUnlocked,
      async seal(text) {
        if (!shell.credentialsAreUnlocked) throw new Error("The credential store is locked.");
        return Buffer.from(`sealed:${Buffer.from(text).toString("hex")}`);
      },
      async unseal(bytes) {
        const sealed = /^sealed:([0-9a-f]*)$/.exec(Buffer.from(bytes).toString());
        if (!shell.credentialsAreUnlocked || !sealed) throw new Error("This can't be unsealed.");
        return Buffer.from(sealed[1], "hex").toString();
      },
    },
    pictures,
    spelling: {
      isAvailable: async () => true,
      suggestions: async () => undefined,
      wrongWords: async () => [],
    },
    openAddress: async (address) => void shell.opened.push(address),

    answerDialog: (kind, answer) => void answers.push({ kind, answer }),
    startAgain: (handover) => secondStarts.call(travelled(handover)),
    requestEnd: () => endRequests.call(),
    async request(name, value, sender) {
      const handler = requests.get(name);
      if (!handler) throw new Error(`Nobody answers ${name}.`);
      return travelled(await handler(travelled(value), senderOf(sender)));
    },
    message: (name, value, sender) => listeners.get(name)?.(travelled(value), senderOf(sender)),
    fetch(address, { method = "GET", headers = {}, window } = {}) {
      const handler = window?.options.answerAddresses ?? answerAddresses;
      const named = Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]);
      return handler({
        address,
        method,
        headers: new Map(named as [string, string][]),
        signal: new AbortController().signal,
      });
    },
  };
  return shell;
}

class FakeWindow implements AppWindow {
  isOpen = true;
  isFullScreen = false;
  isFocused = false;
  isOnTop = false;
  /** The page it shows. */
  address = "";
  title: string;
  /** Everything sent to the page, in order. */
  sent: { name: string; value: unknown }[] = [];
  #ignoring = 0;
  #closeRequests = new Listeners();
  #closed = new Listeners();
  #crashed = new Listeners();
  #fullScreen = new Listeners<boolean>();

  constructor(readonly options: WindowOptions) {
    this.title = options.title;
  }

  get ignoresInput() {
    return this.#ignoring > 0;
  }

  async load(address: string) {
    this.address = address;
  }
  async focus() {
    this.isFocused = true;
  }
  async setTitle(title: string) {
    this.title = title;
  }
  async setFullScreen(fullScreen: boolean) {
    if (fullScreen === this.isFullScreen) return;
    this.isFullScreen = fullScreen;
    this.#fullScreen.call(fullScreen);
  }
  async setOnTop(onTop: boolean) {
    this.isOnTop = onTop;
  }
  ignoreInput() {
    this.#ignoring++;
    let ended = false;
    return () => {
      if (!ended) this.#ignoring--;
      ended = true;
    };
  }
  async printPdf() {}
  async zoomPdf() {}
  async press() {}
  send(name: string, value?: unknown) {
    if (this.isOpen) this.sent.push({ name, value: travelled(value) });
    return this.isOpen;
  }
  async close() {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.#closed.call();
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

  /** The person closes the window. */
  async requestClose() {
    if (!this.#closeRequests.call()) await this.close();
  }
  /** The page fails. */
  crash() {
    this.#crashed.call();
  }
}

/** A value as it arrives at the other end of the channel. */
function travelled<Value>(value: Value): Value {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}
