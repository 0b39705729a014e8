// Calendar, contacts, tasks and mail of the connected account, or of this computer alone. It
// answers from its cache, with or without a connection. It sends each change a moment later, and
// looks every half minute at what the user's server has.

import { setTimeout as pause } from "node:timers/promises";
import { isRecord } from "../../core/model/is-record";
import type { MailDraftView, MailMessage, MailView } from "../../core/model/mail";
import type {
  CalendarDeleteOptions,
  CalendarDeletePreview,
  ConflictChoice,
  FormInWork,
  OrganizerItem,
  OrganizerKind,
  OrganizerSync as SyncOutcome,
  OrganizerView,
} from "../../core/model/organizer";
import type { OrganizerStore as OrganizerService, UnsentWork } from "../../core/services/organizer";
import type { EditedDraft } from "../mail/mail-drafts";
import { MailStore } from "../mail/mail-store";
import type { LibraryRefusal } from "../transport/media-json";
import { AccountStore, type OrganizerConnection, type OrganizerFolders } from "./account-store";
import { CalendarDeletion } from "./calendar-deletion";
import { KeptForms } from "./kept-forms";
import { editItem, isKind, organizerView, type OrganizerEdit } from "./organizer-items";
import { OrganizerSync } from "./organizer-sync";
import { isGone } from "./server-requests";
import { resolveConflict } from "./settle-changes";
import { accountsWithUnsentWork, takeOverUnsentWork } from "./unsent-work";

const timeBetweenSyncs = 30_000; // ms
const timeForMoreChanges = 1_000;
const longestGoodbye = 3_000;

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
    this.#forms = new KeptForms(connection, folders.dataDirectory);
    this.#timer = setInterval(() => void this.#sync.sync().catch(() => {}), timeBetweenSyncs);
    this.#timer.unref();
  }

  async view(kind: OrganizerKind): Promise<OrganizerView> {
    if (!isKind(kind)) throw new Error("Choose an organizer.");
    return organizerView(await this.account(), kind);
  }

  async save(
    kind: OrganizerKind,
    value: Partial<OrganizerItem>,
    options: Omit<OrganizerEdit, "value"> & { account?: string | undefined } = {},
  ): Promise<OrganizerItem> {
    if (!isKind(kind) || !isRecord(value)) throw new Error("Invalid organizer item.");
    const account = await this.account(options.account);
    const item = await account.mutate((cache) =>
      editItem(cache, kind, { value, ...options }, account),
    );
    this.#sendSoon();
    return item;
  }

  keepForm(kind: OrganizerKind, account: string, form: FormInWork | null): Promise<void> {
    return this.#forms.keep(kind, account, form);
  }

  async keptForm(kind: OrganizerKind): Promise<FormInWork | null> {
    const { cache, context } = await this.account();
    return this.#forms.kept(kind, context.key, cache.takenOver);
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

  async resolve(operationId: string, choice: ConflictChoice): Promise<true> {
    const account = await this.account();
    await account.mutate((cache) => resolveConflict(cache, operationId, choice));
    return true;
  }

  async unsentWork(): Promise<UnsentWork[]> {
    const account = await this.account();
    const places = { folder: this.folder, vault: this.connection, forms: this.#forms };
    const earlier = await accountsWithUnsentWork(account, places);
    return earlier.map(({ key, lastUsed }) => ({
      lastUsed,
      takeOver: async () => {
        // Whoever pairs again before he answers has two questions, and may say yes to both.
        const [from, to] = [await this.account(key), await this.account(account.context.key)];
        if (from.context.key !== to.context.key) await takeOverUnsentWork(from, to);
        this.#sendSoon();
      },
    }));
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
      if (!isGone(error)) throw error;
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

  async draft(value: EditedDraft, { queue = false } = {}): Promise<MailDraftView> {
    const draft = await this.#mail.draft(value, { queue });
    if (queue) this.#sendSoon();
    return draft;
  }

  /** What is leaving has a last moment for it. The rest waits for the next start. */
  async close(): Promise<void> {
    clearInterval(this.#timer);
    await this.changesEnded();
    const leaving = this.#sending ? this.#send() : this.#sync.ended();
    await Promise.race([leaving, pause(longestGoodbye, undefined, { ref: false })]);
    this.breakOffRequests();
    await this.#sync.ended();
    await this.#mail.ended();
    await this.changesEnded();
  }

  #sendSoon() {
    clearTimeout(this.#sending);
    this.#sending = setTimeout(() => void this.#send(), timeForMoreChanges).unref();
  }

  /** What it comes to is told by the account's status. */
  async #send() {
    clearTimeout(this.#sending);
    this.#sending = undefined;
    await this.#sync.send().catch(() => {});
  }
}
