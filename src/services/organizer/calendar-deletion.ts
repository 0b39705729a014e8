// Deletes appointments and tasks, often many at once, in two steps: people see which ones these
// are, and only exactly those are deleted then.

import { sha256 } from "../../core/files/sha256";
import { calendarTime } from "../../core/model/calendar-time";
import type {
  CalendarDeleteOptions,
  CalendarDeletePreview,
  OrganizerItem,
} from "../../core/model/organizer";
import { readableText } from "../../core/model/server-rows";
import type { Account } from "./account";
import type { AccountStore } from "./account-store";
import { queueChanges } from "./change-queue";
import type { CacheEdit, OrganizerCache } from "./organizer-cache";

const longestTitle = 200; // in UTF-16 units

type Target = { kind: "calendar" | "tasks"; item: OrganizerItem };

type CalendarDeletionPlan = {
  token: string;
  options: CalendarDeleteOptions;
  account: Account;
  /** Of what people saw. */
  digest: string;
};

export class CalendarDeletion {
  readonly #store: AccountStore;
  #plan: CalendarDeletionPlan | undefined;

  constructor(store: AccountStore) {
    this.#store = store;
  }

  async preview(options: CalendarDeleteOptions): Promise<CalendarDeletePreview> {
    const account = await this.#store.account();
    const { targets, digest } = calendarDeletion(account.cache, options);
    const token = crypto.randomUUID();
    this.#plan = { token, options: { ...options }, account, digest };
    const items = targets.map(({ item }) => {
      const { id, title, start_time, due_date, all_day } = item;
      const time = calendarTime(start_time ?? due_date, all_day);
      return { id, title: readableText(title, longestTitle), time };
    });
    const tasks = targets.filter(({ kind }) => kind === "tasks").length;
    return { token, appointments: targets.length - tasks, tasks, items };
  }

  /** Answers how many items were deleted. */
  async confirm(token: string): Promise<number> {
    const plan = this.#plan;
    if (!plan || plan.token !== token) throw new Error("Preview the deletion again.");
    const { account, options } = plan;
    account.assertConnected();
    const count = await account.mutate((cache) => {
      if (this.#plan !== plan) throw new Error("Preview the deletion again.");
      const { targets, digest } = calendarDeletion(cache, options);
      if (digest !== plan.digest)
        throw new Error("The calendar changed. Preview the deletion again.");
      deleteTargets(cache, targets, account);
      return targets.length;
    });
    if (this.#plan === plan) this.#plan = undefined;
    return count;
  }
}

function deleteTargets(cache: CacheEdit, targets: readonly Target[], { isLocal }: Account): void {
  const deleted = new Set(targets.map(({ item }) => item));
  const isKept = (item: OrganizerItem) => !deleted.has(item);
  cache.calendar = cache.calendar.filter(isKept);
  cache.tasks = cache.tasks.filter(isKept);
  if (isLocal) return;
  const deletions = targets.map(({ kind, item: { id, title, updated_at: base } }) => {
    return { kind, id, action: "delete", value: { id, title }, base } as const;
  });
  queueChanges(cache, deletions);
}

function calendarDeletion(cache: OrganizerCache, options: CalendarDeleteOptions) {
  const targets = calendarDeletionTargets(cache, options);
  const inConflict = new Set(cache.conflicts.map(({ kind, id }) => `${kind} ${id}`));
  if (targets.some(({ kind, item }) => inConflict.has(`${kind} ${item.id}`)))
    throw new Error("Resolve the affected organizer conflicts before deleting.");
  const rows = targets.map((target) => JSON.stringify(target)).sort();
  return { targets, digest: sha256(rows.join("\n")) };
}

/** Appointments first. What isn't the user's own is left out without a word. */
export function calendarDeletionTargets(
  cache: Pick<OrganizerCache, "calendar" | "tasks">,
  options: CalendarDeleteOptions,
  now = Date.now(),
): Target[] {
  const today = new Date(now).setHours(0, 0, 0, 0);
  const isPast = ({ start_time, end_time, all_day }: OrganizerItem) =>
    calendarTime(start_time, all_day) < today && calendarTime(end_time, all_day) <= today;
  const isOwn = ({ readOnly, isShared, external }: OrganizerItem) =>
    !readOnly && !isShared && !external;
  const targets = (kind: Target["kind"], items: readonly OrganizerItem[]) =>
    items.filter(isOwn).map((item) => ({ kind, item }));

  if (options.scope === "cleanup") {
    const { appointments, tasks } = options;
    return [
      ...targets("calendar", appointments === true ? cache.calendar.filter(isPast) : []),
      ...targets(
        "tasks",
        tasks === true ? cache.tasks.filter((task) => calendarTime(task.due_date) < today) : [],
      ),
    ];
  }
  const chosen = cache.calendar.find(({ id }) => id === options.id);
  if (!chosen) throw new Error("This appointment is no longer in your calendar.");
  if (options.scope === "one") return targets("calendar", [chosen]);
  const isKnown = options.scope === "series" || options.scope === "pastSeries";
  if (!isKnown || !chosen.series_id) throw new Error("This appointment has no linked series.");
  const series = cache.calendar.filter(({ series_id }) => series_id === chosen.series_id);
  return targets("calendar", options.scope === "series" ? series : series.filter(isPast));
}
