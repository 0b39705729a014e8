// Deletes appointments and tasks, often many at once, in two steps: people see which ones these
// are, and only exactly those are deleted then.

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
import { noteTakenOut } from "./item-versions";
import type { CacheEdit, OrganizerCache } from "./organizer-cache";
import { besideAccount, currentItems } from "./shown-together";
import { wordingOf } from "./wording";

const changed = "The calendar changed. Preview the deletion again.";
const longestTitle = 200; // in UTF-16 units

type Target = { kind: "calendar" | "tasks"; item: OrganizerItem };

type CalendarDeletionPlan = {
  token: string;
  options: CalendarDeleteOptions;
  account: Account;
  /** What people saw, by its words: they may be sent to the account before they are deleted. */
  seen: ReadonlySet<string>;
};

export class CalendarDeletion {
  readonly #store: AccountStore;
  #plan: CalendarDeletionPlan | undefined;

  constructor(store: AccountStore) {
    this.#store = store;
  }

  async preview(options: CalendarDeleteOptions): Promise<CalendarDeletePreview> {
    const account = await this.#store.account();
    const all = allTargets(account, options);
    const token = crypto.randomUUID();
    this.#plan = { token, options: { ...options }, account, seen: new Set(all.map(nameOf)) };
    const [events, tasks] = (["calendar", "tasks"] as const).map((kind) =>
      all.filter((target) => target.kind === kind),
    ) as [Target[], Target[]];
    const items = [...events, ...tasks].map(({ item }) => {
      const { id, title, start_time, due_date, all_day } = item;
      const time = calendarTime(start_time ?? due_date, all_day);
      return { id, title: readableText(title, longestTitle), time };
    });
    return { token, appointments: events.length, tasks: tasks.length, items };
  }

  /** Answers how many items were deleted. */
  async confirm(token: string): Promise<number> {
    const plan = this.#plan;
    if (!plan || plan.token !== token) throw new Error("Preview the deletion again.");
    const { account, options, seen } = plan;
    const assertSeen = (targets: readonly Target[]) => {
      if (!targets.every((target) => seen.has(nameOf(target)))) throw new Error(changed);
      return targets;
    };
    if (assertSeen(allTargets(account, options)).length !== seen.size) throw new Error(changed);
    let count = 0;
    // "Send all" may take them from the folder to the account at any time, and never back.
    for (const holder of [...account.shown].reverse())
      count += await holder.mutate((cache) => {
        if (this.#plan !== plan) throw new Error("Preview the deletion again.");
        const shown = shownOf(account, cache, holder);
        const isHere = !("id" in options) || shown.calendar.some(({ id }) => id === options.id);
        return isHere ? deleteTargets(cache, assertSeen(targetsIn(shown, options)), holder) : 0;
      });
    if (this.#plan === plan) this.#plan = undefined;
    return count;
  }
}

const nameOf = ({ kind, item }: Target) => `${kind} ${item.id} ${wordingOf(kind, item)}`;

function allTargets(account: Account, options: CalendarDeleteOptions): Target[] {
  return holdersOf(account, options).flatMap((holder) =>
    targetsIn(shownOf(account, holder.cache, holder), options),
  );
}

function holdersOf(account: Account, options: CalendarDeleteOptions): readonly Account[] {
  return "id" in options ? [account.holderOf("calendar", options.id)] : account.shown;
}

/** What is on its way to the account is deleted there. */
function shownOf(account: Account, cache: OrganizerCache, holder: Account): OrganizerCache {
  if (account.isLocal) return cache;
  const { local } = account;
  return holder === account
    ? currentItems(cache, local.cache)
    : besideAccount(cache, account.cache);
}

function deleteTargets(cache: CacheEdit, targets: readonly Target[], { isLocal }: Account): number {
  const deleted = new Set(targets.map(({ item }) => item));
  const isKept = (item: OrganizerItem) => !deleted.has(item);
  cache.calendar = cache.calendar.filter(isKept);
  cache.tasks = cache.tasks.filter(isKept);
  if (isLocal) for (const { kind, item } of targets) noteTakenOut(cache, kind, { row: item });
  else
    queueChanges(
      cache,
      targets.map(({ kind, item: { id, title, updated_at } }) => {
        return { kind, id, action: "delete", value: { id, title }, base: updated_at };
      }),
    );
  return targets.length;
}

function targetsIn(cache: OrganizerCache, options: CalendarDeleteOptions): Target[] {
  const targets = calendarDeletionTargets(cache, options);
  const inConflict = new Set(cache.conflicts.map(({ kind, id }) => `${kind} ${id}`));
  if (targets.some(({ kind, item }) => inConflict.has(`${kind} ${item.id}`)))
    throw new Error("Resolve the affected organizer conflicts before deleting.");
  return targets;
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
