// What the application may ask of the platform it runs on. Everything above this
// folder knows only these types; `startShell` gives the real platform, and
// `testing/fake-shell` one that tests can steer.
//
// Addresses are private ones throughout, such as `tamwick://zezavav/index.html`.
// A page reaches the addresses of its own host by their path alone (`/photo/7`).

export type StartOptions<Handover> = {
  /** Names the folder in the system's place for application data. */
  applicationName: string;
  /** Takes the place of that folder. Relative to the working directory. */
  dataDirectory?: string;
  /** Given to the instance that already runs on this data directory, as JSON. */
  handover: Handover;
};

/** "second" when another instance holds the data directory. It has taken the record. */
export type Start<Handover> = Shell<Handover> | "second";

export type Shell<Handover = unknown> = {
  /** Both folders exist, and are given by their real paths. */
  dataDirectory: string;
  documentsDirectory: string;

  /** Records of later starts. Those that come before there is a listener wait for it. */
  onSecondStart(listener: (handover: Handover) => void): void;
  /** The application is ending: a later start waits until it has, and then runs itself. */
  endHandovers(): void;
  /** The system wants the application to end without questions: log-out, a signal, Ctrl+C. */
  onEndRequest(listener: () => void): void;
  /** Closes every window, lets go of the data directory and removes what was temporary. */
  quit(): Promise<void>;

  /** Begins at once and answers before the window stands: open it first, build, then load its page. */
  openWindow(options: WindowOptions): AppWindow;
  /** Answers the private addresses of all windows that don't answer their own. */
  answerAddresses(handler: AddressHandler): void;
  /** A page that no one sees, to be measured and printed. Each has a memory of its own. */
  openPrintPage(options: PrintPageOptions): Promise<PrintPage>;

  messages: Messages;
  dialogs: Dialogs;
  credentials: CredentialStore;
  pictures: Pictures;
  spelling: Spelling;

  /** Opens a web or mail address with the user's own program for it. */
  openAddress(address: string): Promise<void>;
};

/** Videos may start by themselves, and nothing slows down behind other windows. */
export type WindowOptions = {
  title: string;
  width: number; // in pixels, as all sizes here
  height: number;
  smallestWidth?: number;
  smallestHeight?: number;
  /** Behind the page, and all there is before it stands. */
  colour: string;
  /** Shown until the page stands. */
  openingText?: string;
  icon?: string; // path of a PNG, on Windows of an ICO file
  /**
   * Source text that runs in the page before its own scripts, but not in frames inside it.
   * It finds a `PageChannel` under the name `pageChannel`, which the page itself never sees.
   */
  script?: string;
  /** Answers this window's private addresses in place of the application's handler. */
  answerAddresses?: AddressHandler;
};

export type AppWindow = {
  readonly isOpen: boolean;
  readonly isFullScreen: boolean;

  /**
   * Ends when the page is loaded. From then on the window refuses every other address.
   * A frame in the page may show a PDF, without buttons at `file.pdf#toolbar=0`.
   */
  load(address: string): Promise<void>;
  /** Restores the window if it is minimised and brings it to the front. */
  focus(): Promise<void>;
  setTitle(title: string): Promise<void>;
  setFullScreen(fullScreen: boolean): Promise<void>;
  /** Keeps the window above all others, where the system allows it. */
  setOnTop(onTop: boolean): Promise<void>;
  /** The window takes no input until every caller has called what it got back. */
  ignoreInput(): () => void;
  /**
   * Prints the PDF in the page through the system's print dialog, and ends when that is
   * closed. Nobody learns whether the user has printed or cancelled. Printers list it by `name`.
   * Fails when the page goes first; if that was because the window was closed, it is closed by then.
   */
  printPdf(name: string): Promise<void>;
  /** Shows the PDF in the page larger by a factor up to 1.25, or smaller from 0.75 on, at its place. */
  zoomPdf(factor: number): Promise<void>;
  /** Cuts, copies or pastes in the page, as its key does: with all formats of the clipboard. */
  press(key: ClipboardKey): Promise<void>;
  /** Sends to the page's `on`. Answers whether there is a page that hears it. */
  send(name: string, value?: unknown): boolean;
  /** Closes the window without asking anyone. */
  close(): Promise<void>;

  /** While there is a listener, the user's wish to close only calls it: the window stays. */
  onCloseRequest(listener: () => void): void;
  /** The window is gone: closed by `close`, by the user or by a failure. Called once. */
  onClosed(listener: () => void): void;
  /** The page failed and shows nothing more, but the window stands. `load` revives it. */
  onCrashed(listener: () => void): void;
  onFullScreen(listener: (isFullScreen: boolean) => void): void;
};

export type ClipboardKey = "cut" | "copy" | "paste";

/** Who sent a message. */
export type Sender = {
  window: AppWindow;
  /** The address of the sending frame, without its fragment. Empty for pages made by other pages. */
  address: string;
  /** False for frames inside the page. */
  isTopFrame: boolean;
};

/**
 * What pages send, in the order in which they sent it. Values travel as JSON;
 * texts arrive as they were, with any half of a surrogate pair that stands alone.
 */
export type Messages = {
  /** Answers the pages' `request` of this name. A failure reaches the page with its message. */
  onRequest(name: string, handler: (value: unknown, sender: Sender) => unknown): void;
  /** Hears the pages' `send` of this name. */
  onMessage(name: string, listener: (value: unknown, sender: Sender) => void): void;
};

/** The page's end of the channel. */
export type PageChannel = {
  request(name: string, value?: unknown): Promise<unknown>;
  send(name: string, value?: unknown): void;
  /** Returns what ends the subscription. */
  on(name: string, listener: (value: unknown) => void): () => void;
};

export type AddressRequest = {
  address: string; // without its fragment
  method: string;
  headers: ReadonlyMap<string, string>; // names in lower case
  /** Ends when the answer was read or nobody needs it any more. */
  signal: AbortSignal;
};

export type AddressAnswer = {
  status: number;
  /** Policies and other values speak of private addresses; pages get what they can use. */
  headers?: Record<string, string>;
  /**
   * A stream is read no further than the page needs: of a long 206 answer the shell
   * passes on the first part, states its true range, and pages ask for the rest.
   */
  body?: string | Uint8Array | AsyncIterable<Uint8Array>;
};

/** `"refused"` stops the request as if the address could not be reached. */
export type AddressHandler = (request: AddressRequest) => Promise<AddressAnswer | "refused">;

/**
 * Each dialog blocks the input of its window while it stands, and answers `undefined`
 * when the user cancels. A dialog that could not be shown is not an answer: it throws.
 */
export type Dialogs = {
  chooseFiles(options: ChooseFiles): Promise<string[] | undefined>;
  /** Asks before it answers the name of a file that exists. */
  chooseTarget(options: ChooseTarget): Promise<string | undefined>;
  /** Answers the index of the button; closing the dialog is its cancel button. */
  ask(question: Question): Promise<number>;
  showError(error: { title: string; message: string; window?: AppWindow }): Promise<void>;
  /** Takes away those that stand, unanswered. */
  closeAll(): void;
};

export type FileFilter = { name: string; extensions: string[] }; // extensions without the dot

export type ChooseFiles = {
  title: string;
  several?: boolean;
  folder?: string; // where it begins until the user has chosen from another one
  filters?: FileFilter[];
  window?: AppWindow;
};

export type ChooseTarget = {
  title: string;
  path: string; // the proposed file; a missing folder is left out
  filters?: FileFilter[];
  window?: AppWindow;
};

export type Question = {
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultButton?: number; // the first one
  cancelButton?: number; // the last one
  kind?: "question" | "warning" | "information";
  window?: AppWindow;
};

/** Seals texts with a key that only the operating system's credential store holds. */
export type CredentialStore = {
  /** Asks the store each time: people lock it while they work. */
  isAvailable(): Promise<boolean>;
  /** A text, or its bytes. */
  seal(text: string | Uint8Array): Promise<Uint8Array>;
  /** Fails for bytes that this store has not sealed. */
  unseal(bytes: Uint8Array): Promise<string>;
};

export type Spelling = {
  /** Whether windows mark wrong words: the system has a dictionary of a language of the user. */
  isAvailable(): Promise<boolean>;
  /** Other spellings of a wrong word, the likeliest first. `undefined` when it is right. */
  suggestions(word: string): Promise<string[] | undefined>;
  /** Those that are wrong in all languages of the user. */
  wrongWords(words: string[]): Promise<string[]>;
};

export type PictureSize = { width: number; height: number };

/** PNG and JPEG pictures, turned upright as their camera noted. */
export type Pictures = {
  /** Decodes the whole picture. `undefined` when it can't be decoded. */
  size(bytes: Uint8Array, limits?: PictureLimits): Promise<PictureSize | undefined>;
  /** Answers a PNG of this size, or `undefined` when the bytes can't be decoded. */
  scale(
    bytes: Uint8Array,
    newSize: (size: PictureSize) => PictureSize,
    limits?: PictureLimits,
  ): Promise<Uint8Array | undefined>;
  /**
   * A JPEG whose pixels stand sideways, drawn anew as it is to be seen, in at most so many
   * bytes. `undefined` for pictures that are upright already or would still be larger.
   */
  upright(bytes: Uint8Array, maxBytes: number): Promise<Uint8Array | undefined>;
};

/** A picture with more pixels is not decoded at all. */
export type PictureLimits = { pixels: number };

export type PrintPageOptions = {
  width: number;
  height: number;
  /** Answers all that the page may load. Nothing else reaches it, except `data:` addresses. */
  answerAddresses: AddressHandler;
};

export type PrintPage = {
  load(address: string): Promise<void>;
  /**
   * Runs an expression in the page, waits for its promise and answers its value as JSON
   * carries it. A failure in the page is thrown here with its message. Closing the page ends
   * the wait with a failure.
   */
  run(expression: string): Promise<unknown>;
  printToPdf(options: PdfOptions): Promise<Uint8Array>;
  close(): Promise<void>;
};

type PdfOptions = {
  /** In inches, upright. */
  pageSize: { width: number; height: number };
  landscape: boolean;
  margins: { top: number; right: number; bottom: number; left: number }; // in inches
  printBackground: boolean;
  displayHeaderFooter: boolean;
  headerTemplate: string;
  footerTemplate: string;
  generateTaggedPDF: boolean;
  /** Takes page size and margins from the page's own style instead. */
  preferCSSPageSize?: boolean;
};
