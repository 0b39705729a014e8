// Mail as the screens see it.

export type MailFolder = {
  folder: string;
  label: string;
  /** The server no longer lists the folder; what was read of it is still here. */
  cached?: boolean | undefined;
};

/** A row of a folder. What the server sends beyond these fields stays in it. */
export type MailSummary = {
  id: string;
  folder?: string | undefined;
  subject?: string | null | undefined;
  /** The beginning of the text. */
  body?: string | null | undefined;
  from_address?: string | null | undefined;
  to_address?: string | null | undefined;
  [field: string]: unknown;
};

export type MailMessage = {
  id: string;
  html_body?: string | null | undefined;
  [field: string]: unknown;
};

/** An attachment without its bytes, which stay in the main process. */
export type AttachmentView = {
  id: string;
  name: string;
  /** In bytes. */
  size: number;
};

export type MailDraftView = {
  id: string;
  to: string;
  cc: string;
  bcc: string;
  subject: string;
  body: string;
  /** Sent by the user, and waiting for the outbox. */
  queued: boolean;
  attachments: AttachmentView[];
  /** Why the server did not take it. It can be edited and sent again. */
  error?: string | undefined;
};

/** A draft as the composer sends it. Attachments are named by their id. */
export type MailDraftEdit = Partial<Omit<MailDraftView, "attachments" | "queued" | "error">> & {
  attachments?: { id: string }[];
  /** The key of the account under which it was begun; else it is the current one's. */
  account?: string | undefined;
};

/** How much of a folder is kept here, in messages. */
export type MailPageView = {
  loaded: number;
  total: number;
  hasMore: boolean;
  cacheLimitReached: boolean;
  consistentPaging: boolean;
};

export type MailView = {
  /** Remote pictures are loaded without asking. */
  autoImages: boolean;
  /** The same list, and the same rows in it, as long as nothing in them changes. */
  items: readonly MailSummary[];
  page: MailPageView;
  folders: MailFolder[];
  drafts: MailDraftView[];
  /** The newest first. */
  outbox: readonly OutboxEntry[];
  status: string;
  /** Its key. */
  account: string;
  local: boolean;
};

/** A letter on its way, as the server tells it. */
export type OutboxEntry = {
  id: string;
  state?: string | undefined;
  error?: string | undefined;
  [field: string]: unknown;
};
