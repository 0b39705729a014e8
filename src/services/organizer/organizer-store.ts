// Calendar, contacts, tasks and mail of the connected account, or of this computer alone. It
// answers from its cache, with or without a connection, and brings it in step with the user's
// server every half minute, and a moment after each change.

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
import type { OrganizerStore as OrganizerService, UnsentWork } from "../../core/services/organizer";
import type { EditedDraft } from "../mail/mail-drafts";
import { MailStore } from "../mail/mail-store";
import type { LibraryRefusal } from "../transport/media-json";
import type { Account } from "./account";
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

export class OrganizerStore extends AccountStore implements OrganizerService {
  readonly #sync: OrganizerSync;
  readonly #mail: MailStore;
  readonly #deletion = new CalendarDeletion(this);
  readonly #forms: KeptForms;
  #timer: NodeJS.Timeout | undefined;

  constructor(connection: OrganizerConnection, folders: OrganizerFolders) {
    super(connection, folders);
    this.#sync = new OrganizerSync(this, connection);
    this.#mail = new MailStore(this, connection);
    this.#forms = new KeptForms(this, this.vault, folders.dataDirectory);
    this.#syncIn(timeBetweenSyncs);
  }

  async view(kind: OrganizerKind): Promise<OrganizerView> {
    if (!isKind(kind)) throw new Error("Choose an organizer.");
    // What has left the folder may be the account's by now. Meanwhile people see what they saw.
    if (this.hasFolderNews) await this.#syncByItself();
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
      if (!holder.isLocal) this.#syncIn(timeForMoreChanges);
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
    this.#syncIn(timeForMoreChanges);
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
    this.#syncIn(timeForMoreChanges);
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

  /** Letters that wait go first: the outbox then tells what became of them. */
  async refreshMail(
    folder?: string,
    { automatic = false, more = false }: { automatic?: boolean; more?: boolean } = {},
  ): Promise<MailView> {
    if (!automatic) await this.unlock();
    const account = await this.account({ patiently: automatic });
    if (waitingLetters(account).length > 0) await this.#syncByItself();
    return this.#mail.refreshMail(folder, { automatic, more });
  }

  message(id: string): Promise<MailMessage> {
    return this.#mail.message(id);
  }

  moveMail(id: string, folder: "inbox" | "spam"): Promise<void> {
    return this.#mail.moveMail(id, folder);
  }

  async draft(value: EditedDraft, options?: Parameters<MailStore["draft"]>[1]) {
    const draft = await this.#mail.draft(value, options);
    if (options?.queue) this.#syncIn(timeForMoreChanges);
    return draft;
  }

  /**
   * What was changed last gets a moment to reach the server, unless that didn't answer lately. Tells
   * how many letters stay here.
   */
  async sendLast(): Promise<number> {
    const account = await this.account({ patiently: true });
    if (account.hasEnded) return 0; // who sends a letter then is told that it waits for a pairing
    const sent = this.changesEnded().then(async () => {
      const waits = account.cache.pending.length > 0 || waitingLetters(account).length > 0;
      if (waits && !this.#sync.isSilent) await this.#syncByItself();
    });
    await Promise.race([sent, pause(longestGoodbye, undefined, { ref: false })]);
    return waitingLetters(account).length;
  }

  async close(): Promise<void> {
    clearTimeout(this.#timer);
    this.breakOffRequests();
    await this.#sync.ended();
    await this.#mail.ended();
    await this.changesEnded();
  }

  /** The next run by itself, in place of a later one. */
  #syncIn(delay: number) {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#syncByItself(), delay).unref();
  }

  /** With all that is here by now. What it comes to is told by the status. */
  async #syncByItself() {
    this.#syncIn(timeBetweenSyncs);
    if (!this.refusal) await this.#sync.next().catch(() => {});
  }
}

const waitingLetters = ({ cache }: Account) => cache.mail.drafts.filter(({ queued }) => queued);
