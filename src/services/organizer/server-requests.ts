// What the organizer asks of the account's server. Answers are checked here, once. That the server
// refuses something for good is an answer, too; whatever else goes wrong throws.

import { fail } from "../../core/model/fail";
import { isRecord } from "../../core/model/is-record";
import type { OutboxEntry } from "../../core/model/mail";
import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { readableRows } from "../../core/model/server-rows";
import { outboxRequest } from "../mail/mail-drafts";
import type { LibraryRefusal } from "../transport/media-json";
import type { Account } from "./account";
import { isRow } from "./cache-text";
import {
  mostItems,
  type MailDraft,
  type OrganizerOperation,
  type ProviderTask,
} from "./organizer-cache";
import { withKeptRows } from "./same-rows";

const mostConnectedTasks = 30_000;

/**
 * What the server has of one kind, and for the calendar also what connected accounts have. What is
 * kept already is the same object, also a whole list.
 */
export type ServerList = {
  items: readonly OrganizerItem[];
  connected: readonly OrganizerItem[] | undefined;
};

export type AnsweredChange = {
  operation: OrganizerOperation;
  /** As the server has it now; nothing after a deletion. */
  item?: OrganizerItem | undefined;
  /** Another device has changed the item. The server says it in its own words. */
  conflict?: string;
};

export async function sendChange(
  operation: OrganizerOperation,
  account: Account,
): Promise<AnsweredChange> {
  const route = `/zezavav-organizer/${operation.kind}`;
  try {
    const answer = await account.json(route, { method: "POST", body: operation });
    return { operation, item: isRecord(answer) && isRow(answer.item) ? answer.item : undefined };
  } catch (error) {
    const { status, message } = error as LibraryRefusal;
    if (operation.action === "delete" && isGone(error as LibraryRefusal)) return { operation };
    if (status === 409) return { operation, conflict: message };
    throw error;
  }
}

/** Somebody else has deleted it. A proxy that finds no server says 404, too, and knows nothing of it. */
export function isGone({ status, isServersWord }: LibraryRefusal): boolean {
  return status === 404 && isServersWord === true;
}

export async function listItems(kind: OrganizerKind, account: Account): Promise<ServerList> {
  const query = kind === "calendar" ? "?connected=1" : "";
  const answer = await account.json(`/zezavav-organizer/${kind}${query}`);
  const { items, connected } = isRecord(answer) ? answer : {};
  if (!Array.isArray(items) || items.length > mostItems)
    fail(502, "Invalid server organizer response.");
  const { providerCalendar = [], [kind]: kept } = account.cache;
  return {
    items: withKeptRows(kept, readableRows(items, organizerItem), { isOrdered: false }),
    connected: Array.isArray(connected)
      ? withKeptRows(providerCalendar, readableRows(connected, organizerItem))
      : undefined,
  };
}

/** Nothing where an older server doesn't know them. */
export async function connectedTasks(account: Account): Promise<ProviderTask[] | undefined> {
  let answer: unknown;
  try {
    answer = await account.json("/tasks/remote", {});
  } catch (error) {
    if ((error as LibraryRefusal).status === 404) return undefined;
    throw error;
  }
  if (!Array.isArray(answer) || answer.length > mostConnectedTasks)
    fail(502, "The connected task list could not be read.");
  return readableRows(answer, connectedTask);
}

type AnsweredLetter = { entry: OutboxEntry; refusal?: never } | { entry?: never; refusal: string };

export async function sendLetter(draft: MailDraft, account: Account): Promise<AnsweredLetter> {
  let entry: unknown;
  try {
    entry = await account.json("/mail/outbox", { method: "POST", body: outboxRequest(draft) });
  } catch (error) {
    const { status, message, isServersWord } = error as LibraryRefusal;
    // The server itself says that it will never take it.
    if (isServersWord && [400, 403, 404, 413, 422].includes(status)) return { refusal: message };
    if (status !== 413) throw error;
    const refusal =
      "This message is too large for your server. Remove an attachment and send it again.";
    return { refusal };
  }
  if (!isRow(entry)) fail(502, "Invalid Outbox response.");
  return { entry: entry as OutboxEntry };
}

/** All its other fields are looked at only as they are shown. */
function organizerItem(row: Record<string, unknown>): OrganizerItem | undefined {
  if (!isRow(row)) return undefined;
  const { updated_at } = row;
  const hasVersion = updated_at === undefined || typeof updated_at === "string";
  return hasVersion ? (row as OrganizerItem) : { ...row, updated_at: undefined };
}

const providers: readonly unknown[] = ["google", "microsoft", "exchange"];

function connectedTask(task: Record<string, unknown>): ProviderTask | undefined {
  if (!isRow(task) || !task.external || !providers.includes(task.provider)) return undefined;
  const { id, title, description, status, priority, due_date, listName } = task;
  const provider = task.provider as ProviderTask["provider"];
  const shown = { id, title, description, status, priority, due_date, provider, listName };
  return { ...shown, external: true, readOnly: true };
}
