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

const wordings = new WeakMap<Row, string>();

export function wordingOf(kind: RowKind, row: Row): string {
  let wording = wordings.get(row);
  if (wording === undefined) {
    const values = writtenFields[kind].map((field) => {
      const value = (row as Record<string, unknown>)[field];
      return Array.isArray(value) ? value.map(({ id }) => id as string) : value || null;
    });
    wording = sha256(JSON.stringify(values)).slice(0, 16);
    wordings.set(row, wording);
  }
  return wording;
}

const earlierIds = new WeakMap<Row, string>();

/**
 * The id under which earlier versions of this application sent a row to an account. One may run on
 * another computer, or have begun here.
 */
export function earlierIdInAccount(kind: RowKind, row: Row): string {
  let id = earlierIds.get(row);
  if (id === undefined) {
    const [origin] = row.id.split(".", 1);
    const name = sha256(`${kind} ${origin} ${wordingOf(kind, row)}`);
    id = name.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*$/, "$1-$2-8$3-8$4-$5");
    earlierIds.set(row, id);
  }
  return id;
}
