// Contacts, appointments and tasks as people see and change them. A change stands in the
// cache at once; with an account it also waits there to be sent.

import { calendarTime } from "../../core/model/calendar-time";
import type { OrganizerItem, OrganizerKind, OrganizerView } from "../../core/model/organizer";
import { sameValue } from "../../core/model/same-value";
import { readableText } from "../../core/model/server-rows";
import type { Account } from "./account";
import { queueChanges } from "./change-queue";
import { noteTakenOut } from "./item-versions";
import { mostItems, organizerKinds, type CacheEdit } from "./organizer-cache";
import { sendHeldChanges } from "./unsent-work";
import { editableFields, meaningOf } from "./wording";

const longestLabel = 200; // in UTF-16 units
const largestItem = 16_000; // bytes, as JSON

type OrganizerEdit = {
  kind: OrganizerKind;
  /** The id and the fields that were changed. */
  value: Partial<OrganizerItem>;
  remove: boolean;
  /** The item as its form showed it. */
  shown?: OrganizerItem | undefined;
  isLocal: boolean;
};

export function isKind(kind: unknown): kind is OrganizerKind {
  return (organizerKinds as readonly unknown[]).includes(kind);
}

type ShownAccount = Pick<
  Account,
  "beside" | "cache" | "context" | "current" | "hasEnded" | "isLocal" | "status"
>;

/** What is shown of one kind. */
export function organizerView(
  { beside, cache, context, current, hasEnded, isLocal, status }: ShownAccount,
  kind: OrganizerKind,
  isLocked: boolean,
): OrganizerView {
  const { generation } = context;
  const connected = { contacts: [], calendar: cache.providerCalendar, tasks: cache.providerTasks };
  const own = current[kind];
  return {
    items: [
      ...(kind === "contacts" ? own.map((contact) => withAvatar(contact, generation)) : own),
      ...(connected[kind] ?? []),
      ...beside[kind],
    ],
    beside: beside[kind].length,
    conflicts: cache.conflicts.filter((conflict) => conflict.kind === kind),
    pending: cache.pending.filter((operation) => operation.kind === kind).length,
    updated: cache.updated,
    status,
    local: isLocal,
    isLocked,
    hasEnded,
  };
}

const photoRoute = /^\/contacts\/(?:[\w-]+\/images|remote\/[\w-]+)\/photo$/;

const shownContacts = new WeakMap<OrganizerItem, OrganizerItem>();

/** Only pictures that the server keeps are shown. Gives the same record each time. */
function withAvatar(contact: OrganizerItem, generation: number): OrganizerItem {
  const { photo, updated_at } = contact;
  if (typeof photo !== "string" || !photoRoute.test(photo)) return contact;
  const version = encodeURIComponent(readableText(updated_at, longestLabel));
  const avatar = `tamwick://zezavav/artwork/${generation}${photo}?v=${version}`;
  let shown = shownContacts.get(contact);
  if (shown?.avatar !== avatar) {
    shown = { ...contact, avatar };
    shownContacts.set(contact, shown);
  }
  return shown;
}

/** Puts the edited item into the cache, or takes it out, and gives it. */
export function editItem(cache: CacheEdit, edit: OrganizerEdit): OrganizerItem {
  const { kind, value, remove, shown, isLocal } = edit;
  const before = cache[kind].find((item) => item.id === value.id);
  // No server has what the form shows, or another one, and this computer's own organizer hasn't it.
  const isReplaced = !before && shown !== undefined && (isLocal || !shown.updated_at);
  if (remove && isReplaced)
    throw new Error("Another computer has changed this. Close this question and look at it again.");
  // In the folder, an edit puts another row in place of the one before it.
  const isNew = !value.id || isReplaced || (isLocal && before && !remove);
  const item: OrganizerItem = {
    ...(before ?? withoutAvatar(shown)),
    ...writtenIn(edit),
    id: isNew ? crypto.randomUUID() : value.id!,
  };
  assertOwn(cache, kind, { external: before?.external, ...value, id: item.id });
  if (conflictOf(cache, kind, item.id)?.cause === "changed")
    throw new Error("Resolve this item’s conflict before editing it again.");
  if (!remove) {
    if (!before && cache[kind].length >= mostItems) throw new Error("Organizer limit reached.");
    assertSound(kind, item);
  }
  const others = cache[kind].filter((other) => other.id !== value.id);
  cache[kind] = remove ? others : [...others, item];
  if (!isLocal) queueEdit(cache, edit, { before, item });
  else if (before) noteTakenOut(cache, kind, { row: before, next: remove ? undefined : item });
  return item;
}

/** The fields of the item that its user has changed. */
function writtenIn({ kind, value, shown }: OrganizerEdit): Partial<OrganizerItem> {
  const edited = withAllTimes(value, shown);
  const changed = editableFields[kind].filter((field) => edited[field] !== undefined);
  return Object.fromEntries(changed.map((field) => [field, edited[field]]));
}

/** To the server, which has to know on which of its versions the edit rests. */
function queueEdit(
  cache: CacheEdit,
  edit: OrganizerEdit,
  { before, item }: { before: OrganizerItem | undefined; item: OrganizerItem },
): void {
  const { kind, remove, shown } = edit;
  const { id } = item;
  const conflict = conflictOf(cache, kind, id);
  if (conflict?.cause === "held") sendHeldChanges(cache, [conflict]); // who edits it wants it sent
  // Where only the server's rules are in the way, another try is the way out.
  const refused = conflict?.cause === "refused" ? conflict : undefined;
  if (refused) cache.conflicts = cache.conflicts.filter((change) => change !== refused);

  const concerned = remove ? editableFields[kind] : Object.keys(writtenIn(edit));
  const isAsShown = (field: string) =>
    sameValue(meaningOf(field, before?.[field]), meaningOf(field, shown?.[field]));
  const isOutdated = shown && !(before && concerned.every(isAsShown));
  const base = refused ? refused.baseUpdatedAt : (isOutdated ? shown : before)?.updated_at;
  queueChanges(cache, [{ kind, id, action: remove ? "delete" : "save", value: item, base }]);
}

function conflictOf({ conflicts }: CacheEdit, kind: OrganizerKind, id: string) {
  return conflicts.find((change) => change.kind === kind && change.id === id);
}

/**
 * When an appointment is, its start and end say only together. Another computer may have moved it
 * since its form was opened: who changes one of them means the other as he saw it.
 */
function withAllTimes(
  value: Partial<OrganizerItem>,
  shown: Partial<OrganizerItem> = {},
): Partial<OrganizerItem> {
  const { start_time, end_time, all_day } = shown;
  const times = { start_time, end_time, all_day };
  const isMoved = Object.keys(times).some((field) => value[field] !== undefined);
  return isMoved ? { ...times, ...value } : value;
}

function withoutAvatar({ avatar, ...item }: Partial<OrganizerItem> = {}): Partial<OrganizerItem> {
  return item;
}

function assertOwn(cache: CacheEdit, kind: OrganizerKind, { id, external }: OrganizerItem) {
  const isAmong = (rows: readonly { id: string }[] = []) => rows.some((row) => row.id === id);
  if (kind === "calendar" && (external || isAmong(cache.providerCalendar)))
    throw new Error("This appointment is managed by its connected calendar.");
  if (kind === "tasks" && (external || isAmong(cache.providerTasks)))
    throw new Error("Edit this task in its connected account.");
}

function assertSound(kind: OrganizerKind, item: OrganizerItem) {
  const label = kind === "contacts" ? item.name : item.title;
  if (typeof label !== "string" || !label.trim() || label.length > longestLabel)
    throw new Error("Enter a name or title of up to 200 characters.");
  if (Buffer.byteLength(JSON.stringify(item)) > largestItem)
    throw new Error("This organizer item is too large.");
  if (kind !== "calendar") return;
  const [start, end] = [item.start_time, item.end_time].map((time) =>
    calendarTime(time, item.all_day),
  ) as [number, number];
  if (!(start <= end)) throw new Error("Choose a valid start and end time.");
}
