// What people wrote in an item or a letter, as a short name of it. Servers add fields of their own.

import { sha256 } from "../../core/files/sha256";
import type { MailDraftView } from "../../core/model/mail";
import type { OrganizerItem } from "../../core/model/organizer";
import type { MailDraft, RowKind } from "./organizer-cache";
import { originOf } from "./item-versions";
import { editableFields } from "./organizer-items";

type Row = OrganizerItem | MailDraft | MailDraftView;

const writtenFields: Record<RowKind, readonly string[]> = {
  ...editableFields,
  drafts: ["to", "cc", "bcc", "subject", "body", "attachments"],
};

const wordings = new WeakMap<Row, string>();

/**
 * The id under which a row of this computer's own organizer goes to an account: the same from each
 * computer, as long as nobody changes a word.
 */
export function idInAccount(kind: RowKind, row: Row): string {
  const name = sha256(`${kind} ${originOf(row.id)} ${wordingOf(kind, row)}`);
  // In the form of all other ids.
  return name.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*$/, "$1-$2-8$3-8$4-$5");
}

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
