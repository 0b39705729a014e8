// The organizer and mail, as the core uses them. Each answers for one account at a
// time and refuses work that began under another.

import type {
  AttachmentView,
  MailDraftEdit,
  MailDraftView,
  MailMessage,
  MailView,
  OutboxEntry,
} from "../model/mail";
import type {
  CalendarDeleteOptions,
  CalendarDeletePreview,
  ConflictChoice,
  FormInWork,
  FormKind,
  OrganizerItem,
  OrganizerKind,
  OrganizerSync,
  OrganizerView,
} from "../model/organizer";
import type { AddressAnswer, AddressRequest } from "../../shell/shell";
import type { LibraryRequest } from "./workspace";

/** The account that a piece of work belongs to. */
export type AccountContext = { key: string; generation: number };

/** What was written here and isn't on the account's server, each as a number of pieces. */
export type UnsentWork = {
  /** The server's address. Nothing for what belongs to this computer alone. */
  server: string | undefined;
  letters: number;
  changes: number;
  /** What was on its way when an earlier pairing ended, and waits for the user's word. */
  held: { letters: number; changes: number };
  /** The items that no account has, but only this computer's own organizer. */
  beside: Record<OrganizerKind, number>;
};

/** Letters that couldn't leave before the application ends, and whose user doesn't know it yet. */
export type LettersLeft = {
  /** The ids of those that the next start tries to send. */
  waiting: readonly string[];
  /** What keeps these here, as one or more sentences. */
  reason: string;
  /** Those that the server doesn't take. */
  refused: readonly OutboxEntry[];
};

/** The ids of letters whose user knows by now that they wait, or that they came back. */
export type LettersTold = { waiting?: readonly string[]; refused?: readonly string[] };

/** Once another account is connected, it gives and asks for nothing any more. */
export interface OrganizerAccount {
  /** Itself, or this computer's own organizer where that one has the letter. */
  holderOf(kind: "drafts", id: string | undefined): Pick<OrganizerAccount, "cache">;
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
  /** The current account. Where a context is given, it must be that one's. */
  account(options?: { context?: AccountContext }): Promise<OrganizerAccount>;
  view(kind: OrganizerKind): Promise<OrganizerView>;
  previewCalendarDelete(options: CalendarDeleteOptions): Promise<CalendarDeletePreview>;
  confirmCalendarDelete(token: string): Promise<number>;
  /** `value` holds the id and the changed fields, `shown` the item as its form showed it. */
  save(
    kind: OrganizerKind,
    value: Partial<OrganizerItem>,
    options: { remove: boolean; shown?: OrganizerItem | undefined },
  ): Promise<OrganizerItem>;
  /** For the next start, should the application end before the form is saved. */
  keepForm(kind: FormKind, form: FormInWork | null): Promise<void>;
  keptForm(kind: FormKind): Promise<FormInWork | null>;
  sync(): Promise<OrganizerSync>;
  /** Moves what only this computer's own organizer has to the account's server: all, or some kinds. */
  sendLocalItems(kinds?: readonly OrganizerKind[]): Promise<OrganizerSync>;
  unsentWork(): Promise<UnsentWork>;
  /** The user has agreed to what was held back. */
  sendHeldWork(): Promise<void>;
  /** Shows this computer's own organizer again, as soon as no pairing stands. */
  leaveAccount(): void;
  resolve(operationIds: readonly string[], choice: ConflictChoice): Promise<true>;
  deleteProviderTask(id: string): Promise<void>;
  setImagePreference(enabled: boolean): Promise<boolean>;
  mailView(folder: string): Promise<MailView>;
  refreshMail(folder: string, options: { automatic?: boolean; more?: boolean }): Promise<MailView>;
  message(id: string): Promise<MailMessage>;
  moveMail(id: string, folder: "inbox" | "spam"): Promise<void>;
  draft(
    value: Omit<MailDraftEdit, "attachments"> & { attachments: StagedAttachment[] },
    options: { queue: boolean; context: AccountContext },
  ): Promise<MailDraftView>;
  /** What waits can leave now. */
  networkIsBack(): void;
  /** Gives what was changed last a moment to leave, before the application ends. */
  sendLast(): Promise<LettersLeft>;
  /** Nobody tells the user again. */
  lettersTold(letters: LettersTold): Promise<void>;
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
