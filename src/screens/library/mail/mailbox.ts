// The mail of one account as its panel shows it: a folder, one opened message, and the checks
// for new ones. Answers that come late, for a folder or a message that was left, change nothing.

import type { MailDraftView, MailMessage, MailSummary, MailView } from "../../../core/model/mail";
import { mailFolderItems } from "../../../core/model/mail-folders";
import { sameValue } from "../../../core/model/same-value";
import { strangersLine } from "../../../core/model/text/strangers-text";
import { failureMessage } from "../../failure-message";
import { zezavavRequest } from "../../zezavav-request";

type OpenedMessage = {
  id: string;
  /** All there is to show of it until the message itself is here. */
  row: MailSummary;
  message?: MailMessage;
  /** Why it can't be shown. */
  error?: string;
};

type MailboxState = {
  view: MailView;
  folder: string;
  /** The words that are looked for. */
  search: string;
  opened: OpenedMessage | null;
  isChecking: boolean;
  /** Why the latest view couldn't be had. */
  failure: string;
};

/** One for each time that a folder is chosen. */
type MailFolderLoad = {
  folder: string;
  /** The number of the latest request. */
  sequence: number;
  /** The number of the request whose answer is shown. */
  applied: number;
  /** The checks that still run. */
  refreshes: Set<number>;
};

const timeBetweenChecks = 60_000; // ms
const timeToLeave = 3_000; // ms, in which the server has mostly taken or refused a letter

const emptyMailView: MailView = {
  autoImages: false,
  items: [],
  page: { loaded: 0, total: 0, hasMore: false, cacheLimitReached: false, consistentPaging: true },
  folders: mailFolderItems(),
  drafts: [],
  outbox: [],
  status: "",
  account: "", // until it is known
  local: false,
};

const emptyMailbox: MailboxState = {
  view: emptyMailView,
  folder: "inbox",
  search: "",
  opened: null,
  isChecking: false,
  failure: "",
};

export class Mailbox {
  readonly #report: (message: string) => void;
  readonly #listeners = new Set<() => void>();
  #load: MailFolderLoad | undefined;
  #timer: ReturnType<typeof setInterval> | undefined;
  /** Letters that came back, as far as the user knows. */
  #refused: ReadonlySet<string> = new Set();
  #state = emptyMailbox;

  constructor(report: (message: string) => void) {
    this.#report = report;
  }

  get state(): MailboxState {
    return this.#state;
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };

  /** Begins anew, for the account that is current now. Gives the way to end it. */
  start(): () => void {
    this.#state = emptyMailbox;
    this.#refused = new Set();
    this.#show(this.#state.folder);
    return () => {
      clearInterval(this.#timer);
      this.#load = undefined;
    };
  }

  readonly chooseFolder = (folder: string) => {
    if (folder !== this.#state.folder) this.#show(folder);
  };

  readonly search = (search: string) => this.#set({ search });

  #show(folder: string) {
    clearInterval(this.#timer);
    this.#load = { folder, sequence: 0, applied: 0, refreshes: new Set() };
    const { items, page } = emptyMailView;
    const view = { ...this.#state.view, items, page };
    this.#set({ view, folder, opened: null, isChecking: false });
    void this.reload();
    const check = () => void this.#check({ automatic: true });
    check();
    this.#timer = setInterval(check, timeBetweenChecks);
  }

  /** Shows what is kept on this computer. */
  async reload(): Promise<void> {
    const load = this.#load;
    if (!load) return;
    const { folder } = load;
    try {
      await this.#answer(load, () => zezavavRequest("mailView", { folder }));
    } catch (failure) {
      if (load === this.#load) this.#set({ failure: failureMessage(failure) });
    }
  }

  /** Whoever opens the letter again before the list is read anew finds his latest words. */
  showSaved(letter: MailDraftView): void {
    const { view } = this.#state;
    const drafts = view.drafts.map((draft) => (draft.id === letter.id ? letter : draft));
    this.#set({ view: { ...view, drafts } });
  }

  /** Asks the server for newer mail, or for older. Where that fails, people hear it anywhere. */
  async check({ more = false } = {}): Promise<void> {
    this.#report(""); // an old message would hide a new one that is the same
    await this.#check({ automatic: false, more });
  }

  async #check({ automatic, more = false }: { automatic: boolean; more?: boolean }) {
    const load = this.#load;
    if (!load) return;
    const { folder } = load;
    const number = load.sequence + 1;
    load.refreshes.add(number);
    this.#set({ isChecking: true });
    try {
      await this.#answer(load, () =>
        more
          ? zezavavRequest("mailMore", { folder })
          : zezavavRequest("mailRefresh", { folder, automatic }),
      );
    } catch (failure) {
      // What runs by itself fails quietly: the mail of this computer stays in view.
      if (!automatic) this.#report(failureMessage(failure));
    }
    // What waits leaves with a check.
    if (this.#state.view.drafts.some(({ queued }) => queued)) this.followLetters();
    load.refreshes.delete(number);
    if (load === this.#load) this.#set({ isChecking: load.refreshes.size > 0 });
  }

  /** Shows what has become of letters that are leaving now. */
  followLetters(): void {
    setTimeout(() => void this.reload(), timeToLeave);
  }

  /** Wherever the user is by now, and after each start once more, until he opens the letter. */
  #tellRefusals({ drafts }: MailView) {
    const refused = drafts.filter(({ error }) => error);
    const news = refused.filter(({ id }) => !this.#refused.has(id));
    this.#refused = new Set(refused.map(({ id }) => id));
    const texts = news.map(({ subject, error }) => {
      return `“${strangersLine(subject) || "(No subject)"}” wasn’t sent: ${strangersLine(error)}`;
    });
    if (texts.length > 0) this.#report(texts.join(" "));
  }

  /** A slow answer never takes the place of that to a later question. */
  async #answer(load: MailFolderLoad, ask: () => Promise<MailView>) {
    const number = (load.sequence += 1);
    const view = await ask();
    if (load !== this.#load || number < load.applied) return;
    load.applied = number;
    if (this.#state.failure || !sameValue(view, this.#state.view)) this.#set({ view, failure: "" });
    this.#tellRefusals(view);
  }

  async open(row: MailSummary): Promise<void> {
    const opened: OpenedMessage = { id: row.id, row };
    this.#set({ opened });
    const found = await zezavavRequest("mailMessage", { id: row.id }).then(
      (message) => ({ message }),
      (failure: unknown) => ({ error: failureMessage(failure) }),
    );
    if (this.#state.opened === opened) this.#set({ opened: { ...opened, ...found } });
  }

  close(): void {
    this.#set({ opened: null });
  }

  /** Between the inbox and spam. */
  async move(): Promise<void> {
    const { opened, folder } = this.#state;
    const load = this.#load;
    if (!opened || !load) return;
    const target = folder === "spam" ? "inbox" : "spam";
    try {
      await zezavavRequest("moveMail", { id: opened.id, folder: target });
    } catch (failure) {
      this.#report(failureMessage(failure));
      return;
    }
    if (load !== this.#load) return;
    if (this.#state.opened === opened) this.close();
    await this.reload();
    void this.check();
  }

  /** Whether remote pictures show without being asked for. */
  readonly showImages = async (enabled: boolean) => {
    this.#set({ view: { ...this.#state.view, autoImages: enabled } }); // as it was just chosen
    await zezavavRequest("mailImagePreference", { enabled }).catch((failure) =>
      this.#report(failureMessage(failure)),
    );
    await this.reload();
  };

  #set(changes: Partial<MailboxState>) {
    this.#state = { ...this.#state, ...changes };
    for (const listener of this.#listeners) listener();
  }
}
