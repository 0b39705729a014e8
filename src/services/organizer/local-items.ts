// How items of this computer's own organizer come to the account: as their user asks for it, and
// where somebody has edited one while another computer sent it.

import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { queueChanges } from "./change-queue";
import type { CacheEdit, OrganizerCache, OrganizerOperation } from "./organizer-cache";
import { wordingOf } from "./wording";

/** From now on the items are the account's, as changes that wait to be sent. */
export function takeLocalItems(
  cache: CacheEdit,
  kind: OrganizerKind,
  items: readonly OrganizerItem[],
): void {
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

/**
 * What somebody does with a row here holds for its item, too, as long as the server has it in the
 * same words: a deleted one is deleted there, and an edited one gives way to what took its place.
 */
export function followLocalEdits(
  cache: CacheEdit,
  { beside, local }: { beside: OrganizerCache; local: OrganizerCache },
  there: ReadonlyMap<OrganizerKind, { items: readonly OrganizerItem[] }>,
): void {
  const left = new Map(local.removed?.map((row) => [row.id, row]));
  const waiting = new Set([...cache.pending, ...cache.conflicts].map(({ id }) => id));
  for (const [kind, { items }] of there)
    for (const item of items) {
      let row = left.get(item.id);
      if (!row?.words || row.words !== wordingOf(kind, item) || waiting.has(item.id)) continue;
      while (row?.next !== undefined && left.has(row.next)) row = left.get(row.next);
      const next = beside[kind].filter(({ id }) => id === row?.next);
      takeLocalItems(cache, kind, next);
      const { id, updated_at: base } = item;
      queueChanges(cache, [{ kind, id, action: "delete", value: item, base }]);
    }
}
