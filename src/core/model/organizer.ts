// Calendar, contacts and tasks as the screens see them.

/**
 * Where the workspace keeps what no server has. Of two versions the organizer makes one by itself.
 */
export const organizerFile = "Organizer/Local.json";

/** One of two versions, until the organizer of the same computer has taken over its words. */
export const isOrganizerCopy = (path: string) => path.startsWith("Organizer/Local (conflict ");

export type OrganizerKind = "contacts" | "calendar" | "tasks";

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

/** A form that somebody is writing in. */
export type FormInWork = {
  kind: OrganizerKind;
  /** The item as the form showed it at first. */
  shown: OrganizerItem;
  item: OrganizerItem;
  /** Those that were changed, as the fields show them. The others follow the time zone. */
  times: { start_time?: string; end_time?: string; due_date?: string };
  /** Which of its fields has the keyboard. */
  place: number;
  /** The key of the account under which it was begun. It stays there. */
  account: string;
};

/** A change of the user's to an item that another device has changed, too. He has to choose. */
export type OrganizerConflict = {
  operationId: string;
  kind: OrganizerKind;
  id: string;
  action: "save" | "delete";
  /** The user's version. */
  value: OrganizerItem;
  /** What the server says of it. */
  error: string;
};

export type ConflictChoice = "server" | "copy";

export type OrganizerView = {
  /** The same list, and the same items in it, as long as nothing in them changes. */
  items: readonly OrganizerItem[];
  conflicts: OrganizerConflict[];
  /** Changes that wait to be sent. */
  pending: number;
  /** The last answer of the server in milliseconds since 1970. */
  updated: number | null;
  status: string;
  /** Its key. */
  account: string;
  /** There is no account: everything stays on this computer. */
  local: boolean;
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
