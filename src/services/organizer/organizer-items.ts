// Contacts, appointments and tasks as people see and change them. A change stands in the
// cache at once; with an account it also waits there to be sent.

import { calendarTime } from "../../core/model/calendar-time";
import type { OrganizerItem, OrganizerKind, OrganizerView } from "../../core/model/organizer";
import { readableText } from "../../core/model/server-rows";
import type { Account } from "./account";
import { queueChanges } from "./change-queue";
import { mostItems, organizerKinds, type CacheEdit } from "./organizer-cache";

const longestLabel = 200; // in UTF-16 units
const largestItem = 16_000; // bytes, as JSON

/** All that people write in an item. */
const editableFields: Record<OrganizerKind, readonly string[]> = {
  contacts: ["name", "email", "phone", "notes"],
  calendar: ["title", "description", "start_time", "end_time", "all_day", "color"],
  tasks: ["title", "description", "status", "priority", "due_date"],
};

export type OrganizerEdit = {
  /** The id and the fields that were changed. */
  value: Partial<OrganizerItem>;
  remove?: boolean;
  /** The item as its form showed it. */
  shown?: OrganizerItem | undefined;
};

export function isKind(kind: unknown): kind is OrganizerKind {
  return (organizerKinds as readonly unknown[]).includes(kind);
}

type ShownAccount = Pick<Account, "cache" | "context" | "isLocal" | "status">;

/** What is shown of one kind. */
export function organizerView(
  { cache, context, isLocal, status }: ShownAccount,
  kind: OrganizerKind,
): OrganizerView {
  const connected = { contacts: [], calendar: cache.providerCalendar, tasks: cache.providerTasks };
  const own = cache[kind];
  const shown =
    kind === "contacts" ? own.map((contact) => withAvatar(contact, context.generation)) : own;
  return {
    items: [...shown, ...(connected[kind] ?? [])],
    conflicts: cache.conflicts.filter((conflict) => conflict.kind === kind),
    pending: cache.pending.filter((operation) => operation.kind === kind).length,
    updated: cache.updated,
    status,
    account: context.key,
    local: isLocal,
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
export function editItem(
  cache: CacheEdit,
  kind: OrganizerKind,
  { value, remove = false, shown }: OrganizerEdit,
  { isLocal }: Pick<Account, "isLocal">,
): OrganizerItem {
  const { id = "" } = value;
  const old = cache[kind].find((item) => item.id === id);
  assertOwn(cache, kind, { id, external: old?.external || value.external });
  if (cache.conflicts.some((conflict) => conflict.kind === kind && conflict.id === id))
    throw new Error("Resolve this item’s conflict before editing it again.");

  const changed = editableFields[kind].filter((field) => value[field] !== undefined);
  // Another computer may have changed the same under the form. A server finds that out by the version
  // that the form showed, and without one both stay.
  const isOutdated =
    old && shown && !changed.every((field) => isAlike(field, old[field], shown[field]));
  const { avatar, ...before }: Partial<OrganizerItem> = (isOutdated ? shown : old) ?? shown ?? {};
  const isOther = !id || (isLocal && isOutdated);
  const item: OrganizerItem = {
    ...before,
    ...Object.fromEntries(changed.map((field) => [field, value[field]])),
    id: isOther ? crypto.randomUUID() : id,
  };
  if (!remove) {
    if (!old && cache[kind].length >= mostItems) throw new Error("Organizer limit reached.");
    assertSound(kind, item);
  }
  const others = cache[kind].filter((other) => other.id !== item.id);
  cache[kind] = remove ? others : [...others, item];
  if (!isLocal) {
    const action = remove ? "delete" : "save";
    queueChanges(cache, [{ kind, id: item.id, action, value: item, base: before.updated_at }]);
  }
  return item;
}

/** Servers write times in a form of their own, and what nobody has filled in as "" or null. */
function isAlike(field: string, one: unknown, other: unknown): boolean {
  if (/_time$|_date$/.test(field)) return Object.is(calendarTime(one), calendarTime(other));
  return (one || "") === (other || "");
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
