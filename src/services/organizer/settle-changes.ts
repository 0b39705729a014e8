// What becomes of changes that the server has answered.

import type { OrganizerItem } from "../../core/model/organizer";
import { rebasedChange, waitingChange } from "./change-queue";
import type { AnsweredSave, CacheEdit, OrganizerOperation } from "./organizer-cache";

const mostAnswered = 20;

export type AnsweredChange = {
  operation: OrganizerOperation;
  /** As the server has it now; nothing after a deletion. */
  item?: OrganizerItem | undefined;
  /** Why the server did not take it. */
  refusal?: { cause: "changed" | "refused"; error: string };
};

export function settleChanges(cache: CacheEdit, answered: readonly AnsweredChange[]): void {
  for (const change of answered)
    if (change.refusal) noteConflict(cache, change.operation, change.refusal);
    else takeOver(cache, change);
}

/** The saves among them that the server took, and has to know from now on. */
export function answeredSaves(changes: readonly AnsweredChange[]): AnsweredSave[] {
  return changes.flatMap(({ operation, item }) =>
    item?.updated_at ? { operation, updatedAt: item.updated_at, answered: Date.now() } : [],
  );
}

function takeOver(cache: CacheEdit, change: AnsweredChange) {
  const { operation, item } = change;
  const { kind, id, operationId } = operation;
  for (const save of answeredSaves([change])) {
    const others = (cache.answered ?? []).filter((other) => other.operation.id !== id);
    cache.answered = [save, ...others].slice(0, mostAnswered);
  }
  const latest = waitingChange(cache, operation);
  if (latest?.operationId === operationId) {
    cache.pending = cache.pending.filter((other) => other !== latest);
    const items = cache[kind].filter((other) => other.id !== id);
    cache[kind] = item ? [...items, item] : items;
  } else if (latest) {
    // The user went on meanwhile: the newer change rests on what the server has now.
    const rebased = rebasedChange(latest, item?.updated_at ?? null);
    cache.pending = cache.pending.map((other) => (other === latest ? rebased : other));
  }
}

/** The user's version stays until he chooses. */
function noteConflict(
  cache: CacheEdit,
  operation: OrganizerOperation,
  refusal: NonNullable<AnsweredChange["refusal"]>,
) {
  const isOther = ({ kind, id }: Pick<OrganizerOperation, "kind" | "id">) =>
    kind !== operation.kind || id !== operation.id;
  const { unanswered, ...change } = waitingChange(cache, operation) ?? operation;
  const conflict = { ...change, ...refusal };
  if (cache.conflicts.every(isOther)) cache.conflicts = [...cache.conflicts, conflict];
  cache.pending = cache.pending.filter(isOther);
}
