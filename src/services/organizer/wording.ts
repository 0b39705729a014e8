// What people wrote in an item or a letter, as a short name of it. Servers add fields of their own.

import { sha256 } from "../../core/files/sha256";
import type { MailDraftView } from "../../core/model/mail";
import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import type { MailDraft, RowKind } from "./organizer-cache";

export type Row = OrganizerItem | MailDraft | MailDraftView;

/** All that people write in an item. */
export const editableFields: Record<OrganizerKind, readonly string[]> = {
  contacts: ["name", "email", "phone", "notes"],
  calendar: ["title", "description", "start_time", "end_time", "all_day", "color"],
  tasks: ["title", "description", "status", "priority", "due_date"],
};

const writtenFields: Record<RowKind, readonly string[]> = {
  ...editableFields,
  drafts: ["to", "cc", "bcc", "subject", "body", "attachments"],
};

const times: readonly string[] = ["start_time", "end_time", "due_date"];

/** What a field says. Servers write times in a form of their own, and what nobody wrote as "" or null. */
export function meaningOf(field: string, value: unknown): unknown {
  if (typeof value !== "string") return value || null;
  const time = times.includes(field) ? Date.parse(value) : NaN;
  return Number.isNaN(time) ? value.trim() || null : new Date(time).toISOString();
}

const wordings = new WeakMap<Row, string>();

export function wordingOf(kind: RowKind, row: Row): string {
  let wording = wordings.get(row);
  if (wording === undefined) {
    const values = writtenFields[kind].map((field) => {
      const value = (row as Record<string, unknown>)[field];
      return Array.isArray(value) ? value.map(({ id }) => id as string) : meaningOf(field, value);
    });
    wording = sha256(JSON.stringify(values)).slice(0, 16);
    wordings.set(row, wording);
  }
  return wording;
}
