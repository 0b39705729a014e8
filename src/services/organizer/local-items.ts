// How items of this computer's own organizer come to the account: as their user asks for it, and
// where somebody has edited one while another computer sent it.

import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { queueChanges } from "./change-queue";
import {
  mostItems,
  organizerKinds,
  type CacheEdit,
  type OrganizerCache,
  type OrganizerOperation,
  type RemovedRow,
} from "./organizer-cache";
import { outdatedItems } from "./shown-together";

/** From now on the items are the account's, as changes that wait to be sent. */
export function takeLocalItems(
  cache: CacheEdit,
  kind: OrganizerKind,
  items: readonly OrganizerItem[],
): void {
  if (cache[kind].length + items.length > mostItems) throw new Error("Organizer limit reached.");
  const saves = items.map((item) => firstSave(kind, item));
  cache[kind] = [...cache[kind], ...saves.map(({ value }) => value)];
  cache.pending = [...cache.pending, ...saves];
}

/**
 * The same from each computer that has the item in its own organizer: the server takes it from one,
 * and gives the others the same answer.
 */
function firstSave(kind: OrganizerKind, item: OrganizerItem): OrganizerOperation {
  const { updated_at, ...value } = item;
  const { id } = value;
  return { operationId: id, kind, id, action: "save", baseUpdatedAt: null, value };
}

export const isFirstSave = ({ id, operationId }: OrganizerOperation) => operationId === id;

/**
 * What somebody does with a row here holds for its item, too, as long as the account has it in the
 * same words: a deleted one is deleted there, and an edited one gives way to what took its place.
 * Tells whether there was any.
 */
export function followLocalEdits(
  cache: CacheEdit,
  { beside, local }: { beside: OrganizerCache; local: OrganizerCache },
): boolean {
  const outdated = outdatedItems(cache, local);
  if (outdated.length === 0) return false;
  const left = new Map(local.removed?.map((row) => [row.id, row]));
  const items = new Set(outdated.map(({ item }) => item));
  const latest = new Set(outdated.map(({ item }) => latestOf(item.id, left)));
  for (const kind of organizerKinds) {
    cache[kind] = cache[kind].filter((item) => !items.has(item));
    const edited = beside[kind].filter(({ id }) => latest.has(id));
    takeLocalItems(cache, kind, edited);
  }
  const deletions = outdated.map(({ kind, item }) => {
    const { id, updated_at: base } = item;
    return { kind, id, action: "delete", value: item, base } as const;
  });
  queueChanges(cache, deletions);
  return true;
}

/** The row that stands where this one was, after all edits. */
function latestOf(id: string, left: ReadonlyMap<string, RemovedRow>): string {
  const passed = new Set([id]); // other programs may have written the file, and led it in a circle
  for (let latest = id; ;) {
    const next = left.get(latest)?.next;
    if (!next || passed.has(next)) return latest;
    passed.add(next);
    latest = next;
  }
}
