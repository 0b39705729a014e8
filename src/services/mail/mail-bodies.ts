// Which messages are kept whole, so that they can be read without a connection: the newest of
// the folder that was checked last, then as many others as there is room for.

import type { MailMessage, MailSummary } from "../../core/model/mail";
import type { LibraryRefusal } from "../transport/media-json";
import type { MailCache } from "../organizer/organizer-cache";
import { pageSize } from "./mail-pages";

const mostKept = pageSize;
const mostAtOnce = 15;

/** Chooses what a check fetches, and nothing that would have to go again. */
export class BodiesToFetch {
  /** What there was no room for, or what the server could not give. */
  readonly #left = new Set<string>();
  #atOnce = mostAtOnce;

  /** `rows` are those of the checked folder. */
  next({ messages }: MailCache, rows: readonly MailSummary[]): string[] {
    return newestOf(rows)
      .filter((id) => !messages.has(id) && !this.#left.has(id))
      .slice(0, this.#atOnce);
  }

  fetched(ids: readonly string[], { messages }: MailCache): void {
    this.#atOnce = mostAtOnce;
    for (const id of ids) if (!messages.has(id)) this.#left.add(id);
  }

  /** One of them may be too large, or broken: the next check asks for fewer. */
  failed(ids: readonly string[], error: unknown): void {
    if ((error as LibraryRefusal).status === undefined) return; // there was no answer
    if (ids.length === 1) this.#left.add(ids[0]!);
    this.#atOnce = Math.ceil(ids.length / 2);
  }
}

/** The kept messages with those just fetched for a folder. What can be missed most comes first. */
export function withBodies(
  mail: MailCache,
  rows: readonly MailSummary[],
  fetched: readonly MailMessage[],
): ReadonlyMap<string, MailMessage> {
  const all = new Map([
    ...mail.messages,
    ...fetched.map((message) => [message.id, message] as const),
  ]);
  const newest = newestOf(rows)
    .filter((id) => all.has(id))
    .reverse();
  const others = new Set(all.keys());
  for (const id of newest) others.delete(id);
  const left = [...others].slice(Math.max(0, all.size - mostKept));
  return new Map([...left, ...newest].map((id) => [id, all.get(id)!]));
}

function newestOf(rows: readonly MailSummary[]): string[] {
  return rows.slice(0, pageSize).map(({ id }) => id);
}
