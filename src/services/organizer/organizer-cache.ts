// What is kept of one account, so that people plan, read and write without a connection.
// It never changes in place: a change gives a new cache that shares what stayed, so an
// earlier one is always there to go back to.

import type {
  MailDraftView,
  MailFolder,
  MailMessage,
  MailSummary,
  OutboxEntry,
} from "../../core/model/mail";
import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import type { StagedAttachment } from "../../core/services/organizer";

export type OrganizerCache = {
  readonly [Kind in OrganizerKind]: readonly OrganizerItem[];
} & {
  /** The address of its server; nothing for what belongs to this computer alone. */
  readonly server?: string | undefined;
  /** The keys of earlier accounts whose unsent work is in this one, and goes on here. */
  readonly takenOver?: readonly string[];
  /** The oldest first. */
  readonly pending: readonly OrganizerOperation[];
  readonly conflicts: readonly RefusedOperation[];
  readonly mail: MailCache;
  /** The last answer of the server in milliseconds since 1970. */
  readonly updated: number | null;
  /** Appointments and tasks of connected accounts. They can only be read here. */
  readonly providerCalendar?: readonly OrganizerItem[];
  readonly providerTasks?: readonly ProviderTask[];
};

type Writable<Fields> = { -readonly [Name in keyof Fields]: Fields[Name] };

/** What a change may replace: whole fields. What they hold never changes in place. */
export type CacheEdit = Omit<Writable<OrganizerCache>, "mail"> & { mail: Writable<MailCache> };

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
  error?: string | undefined;
};

/** A change that rests on an old version of the item. Its `value` is the user's, who has to choose. */
type RefusedOperation = OrganizerOperation & { error: string };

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
