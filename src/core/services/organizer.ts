// The organizer and mail, as the core uses them. Each answers for one account at a
// time and refuses work that began under another.

import type {
  AttachmentView,
  MailDraftEdit,
  MailDraftView,
  MailMessage,
  MailView,
} from "../model/mail";
import type {
  CalendarDeleteOptions,
  CalendarDeletePreview,
  ConflictChoice,
  FormInWork,
  OrganizerItem,
  OrganizerKind,
  OrganizerSync,
  OrganizerView,
} from "../model/organizer";
import type { AddressAnswer, AddressRequest } from "../../shell/shell";
import type { LibraryRequest } from "./workspace";

/** The account that a piece of work belongs to. */
export type AccountContext = { key: string; generation: number };

/** What one earlier pairing left unsent. */
export type UnsentWork = {
  /** When that pairing was last in use, in milliseconds since 1970. */
  lastUsed: number;
  /** For whoever has said that it is his own. */
  takeOver(): Promise<void>;
};

/** Its server answers only while it is the current one. */
export interface OrganizerAccount {
  readonly context: AccountContext;
  readonly cache: {
    readonly mail: {
      /** With the bytes of their attachments. */
      readonly drafts: readonly {
        readonly id: string;
        readonly attachments: readonly StagedAttachment[];
      }[];
    };
  };
  /** Asks the server, below its route for this application. */
  json(route: string, options: LibraryRequest): Promise<unknown>;
}

export interface OrganizerStore {
  context(): AccountContext;
  /** Throws unless the context is the current one. */
  requireContext(context: AccountContext): void;
  /** The account of this key, connected or not, or else the current one. */
  account(key?: string): Promise<OrganizerAccount>;
  view(kind: OrganizerKind): Promise<OrganizerView>;
  previewCalendarDelete(options: CalendarDeleteOptions): Promise<CalendarDeletePreview>;
  confirmCalendarDelete(token: string): Promise<number>;
  /** `value` holds the id and the changed fields, `shown` the item as its form showed it. */
  save(
    kind: OrganizerKind,
    value: Partial<OrganizerItem>,
    options: {
      remove: boolean;
      shown?: OrganizerItem | undefined;
      /** Under which it was begun; else the current one. */
      account?: string | undefined;
    },
  ): Promise<OrganizerItem>;
  /** For the next start, should the application end before the form is saved. */
  keepForm(kind: OrganizerKind, account: string, form: FormInWork | null): Promise<void>;
  keptForm(kind: OrganizerKind): Promise<FormInWork | null>;
  sync(): Promise<OrganizerSync>;
  /** What waits here of earlier pairings with the same server. */
  unsentWork(): Promise<UnsentWork[]>;
  resolve(operationId: string, choice: ConflictChoice): Promise<true>;
  deleteProviderTask(id: string): Promise<void>;
  setImagePreference(enabled: boolean): Promise<boolean>;
  mailView(folder: string): Promise<MailView>;
  refreshMail(folder: string, options: { automatic?: boolean; more?: boolean }): Promise<MailView>;
  message(id: string): Promise<MailMessage>;
  moveMail(id: string, folder: "inbox" | "spam"): Promise<void>;
  draft(
    value: Omit<MailDraftEdit, "attachments"> & { attachments: StagedAttachment[] },
    options: { queue: boolean },
  ): Promise<MailDraftView>;
  close(): Promise<void>;
}

export interface MailImages {
  open(messageId: string): Promise<Record<string, string>>;
  response(request: AddressRequest): Promise<AddressAnswer>;
}

export type StagedAttachment = AttachmentView & {
  /** In Base64. */
  data: string;
};

export interface AttachmentStaging {
  /** Drops what belongs to another account. */
  bind(context: AccountContext): void;
  stage(files: { name: string; bytes: Uint8Array }[], context: AccountContext): AttachmentView[];
  get(id: string, context: AccountContext): StagedAttachment | undefined;
  delete(id: string, context: AccountContext): unknown;
  release(ids: string[], context: AccountContext): unknown;
  clear(): void;
}
