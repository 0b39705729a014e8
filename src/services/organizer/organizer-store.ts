// Calendar, contacts, tasks and mail of the connected account, or of this computer alone. It
// answers from its cache, with or without a connection. It sends each change a moment later, and
// looks every half minute at what the user's server has.

import { setTimeout as pause } from "node:timers/promises";
import { isRecord } from "../../core/model/is-record";
import type { MailMessage, MailView } from "../../core/model/mail";
import type {
  CalendarDeleteOptions,
  CalendarDeletePreview,
  ConflictChoice,
  FormInWork,
  FormKind,
  OrganizerItem,
  OrganizerKind,
  OrganizerSync as SyncOutcome,
  OrganizerView,
} from "../../core/model/organizer";
import type {
  LettersLeft,
  LettersTold,
  OrganizerStore as OrganizerService,
  UnsentWork,
} from "../../core/services/organizer";
import { refusedLetter, type EditedDraft } from "../mail/mail-drafts";
import { MailStore } from "../mail/mail-store";
import type { LibraryRefusal } from "../transport/media-json";
import { AccountStore, type OrganizerConnection, type OrganizerFolders } from "./account-store";
import { CalendarDeletion } from "./calendar-deletion";
import { KeptForms } from "./kept-forms";
import { editItem, isKind, organizerView } from "./organizer-items";
import { OrganizerSync } from "./organizer-sync";
import { resolveConflicts } from "./resolve-conflicts";
import { sendHeldWork, unsentWork } from "./unsent-work";

const timeBetweenSyncs = 30_000; // ms
const timeForMoreChanges = 1_000;
const longestGoodbye = 3_000;
const stillLeaving = "Sending is under way, and needs some more time.";
const noAnswerYet = "Your server hasn’t answered in time.";

export class OrganizerStore extends AccountStore implements OrganizerService {
  readonly #sync: OrganizerSync;
  readonly #mail: MailStore;
  readonly #deletion = new CalendarDeletion(this);
  readonly #forms: KeptForms;
  readonly #timer: NodeJS.Timeout;
  #sending: NodeJS.Timeout | undefined;

  constructor(connection: OrganizerConnection, folders: OrganizerFolders) {
    super(connection, folders);
    this.#sync = new OrganizerSync(this, connection);
    this.#mail = new MailStore(this, connection);
    this.#forms = new KeptForms(this, this.vault, folders.dataDirectory);
    this.#timer = setInterval(() => void this.#byItself(() => this.#sync.sync()), timeBetweenSyncs);
    this.#timer.unref();
  }

  async view(kind: OrganizerKind): Promise<OrganizerView> {
    if (!isKind(kind)) throw new Error("Choose an organizer.");
    // What has left the folder may be the account's by now. Meanwhile people see what they saw.
    if (this.hasFolderNews) await this.#byItself(() => this.#sync.next());
    return organizerView(await this.account({ patiently: true }), kind, this.isLocked);
  }

  async save(
    kind: OrganizerKind,
    value: Partial<OrganizerItem>,
    { remove = false, shown }: { remove?: boolean; shown?: OrganizerItem | undefined } = {},
  ): Promise<OrganizerItem> {
    if (!isKind(kind) || !isRecord(value)) throw new Error("Invalid organizer item.");
    const account = await this.account();
    for (;;) {
      const holder = account.holderOf(kind, value.id);
      const edit = { kind, value, remove, shown, isLocal: holder.isLocal };
      const item = await holder.mutate((cache) =>
        // Its turn may come only after the item has gone to the account.
        account.holderOf(kind, value.id) === holder ? editItem(cache, edit) : undefined,
      );
      if (!item) continue;
      if (!holder.isLocal) this.#sendSoon();
      return item;
    }
  }

  keepForm(kind: FormKind, form: FormInWork | null): Promise<void> {
    return this.#forms.keep(kind, form);
  }

  keptForm(kind: FormKind): Promise<FormInWork | null> {
    return this.#forms.kept(kind);
  }

  previewCalendarDelete(options: CalendarDeleteOptions): Promise<CalendarDeletePreview> {
    return this.#deletion.preview(options);
  }

  async confirmCalendarDelete(token: string): Promise<number> {
    const count = await this.#deletion.confirm(token);
    this.#sendSoon();
    return count;
  }

  /** As the user asks for it. */
  async sync(): Promise<SyncOutcome> {
    await this.unlock();
    return this.#sync.sync();
  }

  /** To the account's server, as the user asks for it. */
  sendLocalItems(kinds?: readonly OrganizerKind[]): Promise<SyncOutcome> {
    return this.#sync.sendLocalItems(kinds);
  }

  async unsentWork(): Promise<UnsentWork> {
    const { beside, cache, server } = await this.account();
    const { contacts, calendar, tasks } = beside;
    const counts = { contacts: contacts.length, calendar: calendar.length, tasks: tasks.length };
    return { server, ...unsentWork(cache), beside: counts };
  }

  async sendHeldWork(): Promise<void> {
    await (await this.account()).mutate(sendHeldWork);
    this.#sendSoon();
  }

  async resolve(operationIds: readonly string[], choice: ConflictChoice): Promise<true> {
    const account = await this.account();
    const decided = await account.mutate((cache) => resolveConflicts(cache, operationIds, choice));
    if (choice !== "send") await account.leaveLocal(decided);
    return true;
  }

  async deleteProviderTask(id: string): Promise<void> {
    const account = await this.account();
    if (!account.cache.providerTasks?.some((task) => task.id === id))
      throw new Error("Refresh the task list before deleting.");
    // Any address would read these as a way out of its folder.
    if (["", ".", ".."].includes(id))
      throw new Error("This task can only be deleted in its connected account.");
    const route = `/tasks/remote/${encodeURIComponent(id)}`;
    await account.json(route, { method: "DELETE" }).catch((error: LibraryRefusal) => {
      if (error.status !== 404) throw error; // somebody else deleted it
    });
    await account.mutate((cache) => {
      cache.providerTasks = cache.providerTasks?.filter((task) => task.id !== id);
    });
  }

  setImagePreference(enabled: boolean): Promise<boolean> {
    return this.#mail.setImagePreference(enabled);
  }

  mailView(folder?: string): Promise<MailView> {
    return this.#mail.mailView(folder);
  }

  /** Also sends what waits, as the server can be reached. New mail doesn't wait for that. */
  async refreshMail(
    folder?: string,
    { automatic = false, more = false }: { automatic?: boolean; more?: boolean } = {},
  ): Promise<MailView> {
    if (!automatic) await this.unlock();
    const view = await this.#mail.refreshMail(folder, { automatic, more });
    void this.#send();
    return view;
  }

  message(id: string): Promise<MailMessage> {
    return this.#mail.message(id);
  }

  moveMail(id: string, folder: "inbox" | "spam"): Promise<void> {
    return this.#mail.moveMail(id, folder);
  }

  async draft(value: EditedDraft, options?: Parameters<MailStore["draft"]>[1]) {
    const draft = await this.#mail.draft(value, options);
    if (options?.queue) this.#sendSoon();
    return draft;
  }

  async sendLast(): Promise<LettersLeft> {
    const goodbye = pause(longestGoodbye, undefined, { ref: false });
    // While the credential store waits for a password, nobody has sent anything.
    const account = await Promise.race([this.account({ patiently: true }), goodbye]);
    // Who sends a letter after the pairing has ended is told then that it waits for the next one.
    if (!account || account.hasEnded) return { waiting: [], refused: [], reason: "" };
    const sending = this.changesEnded()
      .then(() => this.#send())
      .then(() => this.refusal?.message ?? account.status);
    const tooLate = goodbye.then(() => (this.#sync.isLetterLeaving ? stillLeaving : noAnswerYet));
    const reason = await Promise.race([sending, tooLate]);
    const { drafts } = account.cache.mail;
    return {
      waiting: drafts.filter(({ queued, mayStay }) => queued && !mayStay).map(({ id }) => id),
      refused: drafts.filter(({ isNews }) => isNews).flatMap(refusedLetter),
      reason,
    };
  }

  async lettersTold({ waiting = [], refused = [] }: LettersTold): Promise<void> {
    const account = await this.account();
    await account.mutate(({ mail }) => {
      mail.drafts = mail.drafts.map((draft) => {
        if (waiting.includes(draft.id)) return { ...draft, mayStay: true };
        return refused.includes(draft.id) ? { ...draft, isNews: false } : draft;
      });
    });
  }

  async close(): Promise<void> {
    clearInterval(this.#timer);
    clearTimeout(this.#sending);
    this.#sending = undefined;
    this.breakOffRequests();
    await this.#sync.ended();
    await this.#mail.ended();
    await this.changesEnded();
  }

  networkIsBack(): void {
    this.#sendSoon(); // in a second, as a new network needs a moment to find servers
  }

  /** Where there is no way to the server, tries again after longer pauses, until a whole run does. */
  #sendSoon(wait = timeForMoreChanges) {
    clearTimeout(this.#sending);
    if (wait > timeBetweenSyncs) return;
    const timer = setTimeout(async () => {
      const hasWay = await this.#send();
      if (!hasWay && this.#sending === timer) this.#sendSoon(2 * wait);
    }, wait).unref();
    this.#sending = timer;
  }

  /** Answers false where something waits, and there is no way to the server. */
  async #send(): Promise<boolean> {
    let hasWay = true;
    await this.#byItself(async () => {
      const { cache } = await this.account({ patiently: true });
      const waits = cache.pending.length > 0 || cache.mail.drafts.some(({ queued }) => queued);
      if (!waits) return;
      hasWay = await this.#sync.send().then(
        (outcome) => !("paused" in outcome),
        ({ status }: LibraryRefusal) => status !== undefined,
      );
    });
    return hasWay;
  }

  /** What such a run comes to is told by the account's status. */
  async #byItself(run: () => Promise<unknown>) {
    if (!this.refusal) await run().catch(() => {});
  }
}
