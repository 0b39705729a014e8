// Calendar, contacts and tasks as the screens see them.

/**
 * Where the workspace keeps what no server has. Of two versions the organizer makes one by itself.
 */
export const organizerFile = "Organizer/Local.json";

/** One of two versions, until the organizer of the same computer has taken over its words. */
export const isOrganizerCopy = (path: string) => path.startsWith("Organizer/Local (conflict ");

export type OrganizerKind = "contacts" | "calendar" | "tasks";

/** What people call one item of a kind. */
export const itemNames: Record<OrganizerKind, string> = {
  contacts: "contact",
  calendar: "event",
  tasks: "task",
};

/** What the server sends beyond the known fields stays in the item. */
export type OrganizerItem = {
  id: string;
  /** The server's version of the item. */
  updated_at?: string | undefined;
  readOnly?: boolean | undefined;
  isShared?: boolean | undefined;
  external?: boolean | undefined;
  [field: string]: unknown;
};

/** The forms for items, and those for settings that the server keeps. */
export type FormKind = OrganizerKind | "mail-settings" | "work-settings";

/** A form that somebody is writing in. */
export type FormInWork = {
  kind: FormKind;
  /** The item as the form showed it at first. */
  shown: OrganizerItem;
  item: OrganizerItem;
  /** Those that were changed, as the fields show them. The others follow the time zone. */
  times: { start_time?: string; end_time?: string; due_date?: string };
  /** Which of its fields has the keyboard. */
  place: number;
};

/** A change of the user's that only he can decide about. */
export type OrganizerConflict = {
  operationId: string;
  kind: OrganizerKind;
  id: string;
  action: "save" | "delete";
  /** The user's version. It has no `updated_at` where the server has none of the item. */
  value: OrganizerItem;
  cause: ConflictCause;
  error: string;
};

/**
 * Another device has changed or deleted the item; the server will never take the change, for the
 * reason that `error` gives; or nobody refused it, but it isn't sent unasked.
 */
export type ConflictCause = "changed" | "refused" | "held";

/** "send" is for what was held back. */
export type ConflictChoice = "server" | "copy" | "send";

/** The status of an account after a sync in which nothing failed. */
export const upToDate = "Up to date.";

/** Why something still waits to be sent, as far as the status tells. */
export const reasonToWait = (status: string) => (status === upToDate ? "" : status);

export type OrganizerView = {
  /** The same list, and the same items in it, as long as nothing in them changes. */
  items: readonly OrganizerItem[];
  /** How many of them no account has, but only this computer's own organizer. */
  beside?: number | undefined;
  conflicts: OrganizerConflict[];
  /** Changes that wait to be sent. */
  pending: number;
  /** The last answer of the server in milliseconds since 1970. */
  updated: number | null;
  status: string;
  /** There is no account: everything stays on this computer. */
  local: boolean;
  /** There is one, but the credential store that knows it has to be unlocked first. */
  isLocked?: boolean | undefined;
  /** Its pairing has ended. All of it stays here, and waits for the next one. */
  hasEnded?: boolean | undefined;
};

export type CalendarDeleteOptions =
  | { scope: "one" | "series" | "pastSeries"; id: string }
  | { scope: "cleanup"; appointments: boolean; tasks: boolean };

export type CalendarDeletePreview = {
  token: string;
  appointments: number;
  tasks: number;
  /** All of them, the appointments first. */
  items: {
    id: string;
    title: string;
    /** When it begins or is due, in milliseconds since 1970. */
    time: number;
  }[];
};

export type OrganizerSync = { local: true } | { paused: true } | { synced: true };

/** Where the user works, and what others are told meanwhile. */
export type WorkSettings = {
  /** Sent back unchanged, so that the server notices an older state. */
  revision?: unknown;
  location?: string;
  shareLocation?: boolean;
  away?: { start: string; end: string; reply: string } | null;
  serverLocations?: { name: string; location: string }[];
  signature?: string;
  image?: string;
  [field: string]: unknown;
};
