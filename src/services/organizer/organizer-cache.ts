// What is kept of one account, so that people plan, read and write without a connection.
// It never changes in place: a change gives a new cache that shares what stayed, so an
// earlier one is always there to go back to, and what is encoded once stays encoded.

import type {
  MailDraftView,
  MailFolder,
  MailMessage,
  MailSummary,
  OutboxEntry,
} from "../../core/model/mail";
import type { OrganizerConflict, OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import type { StagedAttachment } from "../../core/services/organizer";

export type OrganizerCache = {
  readonly [Kind in OrganizerKind]: readonly OrganizerItem[];
} & {
  /** The oldest first; at most one for each item. */
  readonly pending: readonly OrganizerOperation[];
  readonly conflicts: readonly RefusedOperation[];
  readonly mail: MailCache;
  /** The last answer of the server in milliseconds since 1970. */
  readonly updated: number | null;
  /** Appointments and tasks of connected accounts. They can only be read here. */
  readonly providerCalendar?: readonly OrganizerItem[];
  readonly providerTasks?: readonly ProviderTask[];
  /** The latest save of each item that the server took, the newest first. It has to know them. */
  readonly answered?: readonly AnsweredSave[];
  /** It has returned to an earlier state, and not all of its lists were looked at since. */
  readonly hasReturned?: boolean;
  /** Earlier accounts whose unsent work is in this one. */
  readonly takenOver?: readonly string[];
  /** Rows that left this computer's own organizer: no other one brings them back. */
  readonly removed?: readonly RemovedRow[];
};

type Writable<Fields> = { -readonly [Name in keyof Fields]: Fields[Name] };

/** What a change may replace: whole fields. What they hold never changes in place. */
export type CacheEdit = Omit<Writable<OrganizerCache>, "mail"> & { mail: Writable<MailCache> };

export type RemovedRow = {
  id: string;
  /** What it said, as a short name. */
  words: string;
  /** The row that an edit put in its place; `null` where it was deleted, nothing where it was sent. */
  next?: string | null;
};

/** A change that waits to be sent. */
export type OrganizerOperation = {
  operationId: string;
  kind: OrganizerKind;
  id: string;
  action: "save" | "delete";
  /** The server's version of the item that the change rests on; `null` for a new item. */
  baseUpdatedAt: string | null;
  /** The whole item after the change. */
  value: OrganizerItem;
  /** Of the conflict that the user resolved with this change. */
  error?: string;
  /** The item's change before this one. It was sent, and nobody knows what came of it. */
  unanswered?: OrganizerOperation | undefined;
};

export type AnsweredSave = {
  operation: OrganizerOperation;
  /** The version that it made. */
  updatedAt: string;
  /** In milliseconds since 1970. */
  answered: number;
};

/** A change that the server did not take, and that the user has to decide about. */
export type RefusedOperation = OrganizerConflict &
  Pick<OrganizerOperation, "baseUpdatedAt" | "unanswered">;

export type ProviderTask = {
  id: string;
  title: unknown;
  description: unknown;
  status: unknown;
  priority: unknown;
  due_date: unknown;
  provider: "google" | "microsoft" | "exchange";
  listName: unknown;
  external: true;
  readOnly: true;
};

/** Folders and messages are found by ids that come from strangers. */
export type MailCache = {
  /** The one read last comes last. */
  readonly folders: ReadonlyMap<string, readonly MailSummary[]>;
  readonly pages: ReadonlyMap<string, MailPageMetadata>;
  /** Those that can be missed most come first. */
  readonly messages: ReadonlyMap<string, MailMessage>;
  /** The one saved last comes last. */
  readonly drafts: readonly MailDraft[];
  /** The newest first. */
  readonly outbox: readonly OutboxEntry[];
  /** Of connected accounts, as the server reported them, and when it did. */
  readonly folderList?: readonly MailFolder[];
  readonly folderDiscoveryAt?: number;
  readonly autoImages?: boolean;
};

export type MailPageMetadata = {
  /** How many messages the server has in the folder. */
  total: number;
  /** Changes with everything that changes in the folder. Older servers have none. */
  revision?: string | undefined;
  /** When the folder was read, in milliseconds since 1970. */
  updated: number;
};

/** With the bytes of its files, which never leave the main process for a page. */
export type MailDraft = Omit<MailDraftView, "attachments"> & {
  attachments: readonly StagedAttachment[];
  /** It was queued under an earlier pairing, and goes only once the user agrees. */
  isHeld?: boolean;
  /** The server may know another wording under the letter's own id. */
  requestId?: string;
  /** Its user has closed the window though it was still here. */
  mayStay?: boolean;
  /** The server has refused it, and its user may not know that yet. */
  isNews?: boolean;
};

export const mostItems = 10_000; // of each kind
export const mostOutboxEntries = 100;

export const emptyCache: OrganizerCache = {
  contacts: [],
  calendar: [],
  tasks: [],
  pending: [],
  conflicts: [],
  mail: { folders: new Map(), pages: new Map(), messages: new Map(), drafts: [], outbox: [] },
  updated: null,
};

export const organizerKinds: readonly OrganizerKind[] = ["contacts", "calendar", "tasks"];

/** What people write: items of each kind, and letters. */
export type RowKind = OrganizerKind | "drafts";

export function rowsOf(cache: OrganizerCache, kind: RowKind): readonly { readonly id: string }[] {
  return kind === "drafts" ? cache.mail.drafts : cache[kind];
}
