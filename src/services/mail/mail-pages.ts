// Reads a folder's summaries page by page. Mail arrives and goes while pages are read: they
// count only when all of them are of one revision of the folder. What the server sends is
// checked before it takes the place of anything that is kept.

import { isRecord } from "../../core/model/is-record";
import type { MailPageView, MailSummary } from "../../core/model/mail";
import { isMailId } from "../../core/model/mail-id";
import { isWellFormed } from "../../core/model/text/unicode";
import type { MailPageMetadata } from "../organizer/organizer-cache";
import { withKeptRows } from "../organizer/same-rows";

export const pageSize = 200;
const mostSummaries = 10_000; // kept of each folder
const largestPage = 2 * 1024 * 1024; // UTF-16 units of its JSON text
const largestTotal = 1_000_000;

/** In UTF-16 units. */
const longestTexts = { subject: 64_000, body: 1_000, from_address: 64_000, to_address: 64_000 };

type MailPage = { items: MailSummary[]; total: number; revision?: string | undefined };

/** What is kept of a folder. */
type KeptFolder = {
  items?: readonly MailSummary[] | undefined;
  metadata?: MailPageMetadata | undefined;
};

type ReadFolder = {
  items: readonly MailSummary[];
  metadata: MailPageMetadata | undefined;
  changed: boolean;
};

/** A page as the server sent it, once it holds what it may. */
export function page(value: unknown, folder: string, offset = 0): MailPage {
  const items = rowsOf(value);
  const ids = new Set<unknown>();
  for (const row of items) {
    if (!isRecord(row) || !isMailId(row.id) || ids.has(row.id) || !isIn(folder, row))
      throw new Error("Invalid message page identity. Cached mail is preserved.");
    ids.add(row.id);
  }
  if (!items.every(hasSoundTexts))
    throw new Error("Invalid message summary. Cached mail is preserved.");
  const { total = offset + items.length, revision } = value as Partial<MailPage>;
  const isWhole =
    Number.isSafeInteger(total) &&
    total <= largestTotal &&
    total >= offset + items.length &&
    items.length === Math.min(pageSize, total - offset);
  if (!isWhole || (revision !== undefined && !isRevision(revision)))
    throw new Error("Invalid message page bounds. Cached mail is preserved.");
  return { items, total, revision };
}

function rowsOf(page: unknown): MailSummary[] {
  const items = isRecord(page) ? page.items : undefined;
  const isSmall =
    Array.isArray(items) &&
    items.length <= pageSize &&
    (items.every(isPlain) || JSON.stringify(page).length <= largestPage);
  if (!isSmall) throw new Error("Invalid message page. Cached mail is preserved.");
  return items;
}

/** Whatever its characters, a page of such rows is not too large. That saves encoding it. */
function isPlain(row: unknown): boolean {
  let longest = 0;
  for (const [name, value] of Object.entries(row ?? {})) {
    if (typeof value === "object" && value !== null) return false;
    longest += 6 * (name.length + String(value).length) + 6; // as if all were escaped
  }
  return longest <= largestPage / pageSize - 10;
}

const isIn = (folder: string, row: Record<string, unknown>) =>
  row.folder === undefined || row.folder === folder;

function hasSoundTexts(row: MailSummary): boolean {
  return Object.entries(longestTexts).every(([field, longest]) => {
    const text = row[field] ?? "";
    return isWellFormed(text) && text.length <= longest;
  });
}

function isRevision(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{64}$/.test(value);
}

/** How much of a folder is kept here. */
export function mailPageView(
  items: readonly MailSummary[] = [],
  metadata?: MailPageMetadata,
): MailPageView {
  const loaded = items.length;
  const total = Math.max(loaded, metadata?.total ?? 0);
  const isFull = loaded >= mostSummaries;
  return {
    loaded,
    total,
    hasMore: total > loaded && !isFull,
    cacheLimitReached: total > loaded && isFull,
    consistentPaging: metadata?.revision !== undefined,
  };
}

/**
 * Reads what is new in a folder, or with `more` a page of older mail. `request` asks for the
 * JSON answer of one route.
 */
export async function readMailPages(
  request: (route: string) => Promise<unknown>,
  folder: string,
  { items: kept = [], metadata, more = false }: KeptFolder & { more?: boolean },
): Promise<ReadFolder> {
  const ask = (options: PageQuery) => request(`/emails?${pageQuery(folder, options)}`);
  const unchanged = { items: kept, metadata, changed: false };
  const known = metadata?.revision;
  let start: MailPage;
  if (more) {
    if (!metadata || !mailPageView(kept, metadata).hasMore) return unchanged;
    if (!known)
      throw new Error(
        "Older mail needs a server that supports consistent message pages. Cached messages remain available.",
      );
    start = { items: [...kept], total: metadata.total, revision: known };
  } else {
    const first = await ask({ ifRevision: known });
    if (isUnchanged(first)) {
      if (!known || first.revision !== known)
        throw new Error("Invalid unchanged mail response. Cached mail is preserved.");
      return unchanged;
    }
    start = page(first, folder);
  }

  const { total, revision } = start;
  const before = kept.length;
  const wanted = Math.min(
    more ? before + pageSize : Math.max(pageSize, before),
    total,
    mostSummaries,
  );
  const { items } = start;
  if (revision && items.length < wanted) {
    await addPages(ask, folder, { items, total, wanted });
    const last = await ask({ ifRevision: revision });
    if (!isUnchanged(last) || last.revision !== revision) throw changedMeanwhile();
  }
  return {
    items: withKeptRows(kept, items),
    metadata: { total, revision, updated: Date.now() },
    changed: true,
  };
}

/** Each page is on its way while the one before it is looked at. */
async function addPages(
  ask: (options: PageQuery) => Promise<unknown>,
  folder: string,
  { items, total, wanted }: { items: MailSummary[]; total: number; wanted: number },
): Promise<void> {
  const ids = new Set(items.map(({ id }) => id));
  let coming = ask({ offset: items.length });
  while (items.length < wanted) {
    const offset = items.length;
    const answer = coming;
    if (offset + pageSize < wanted) {
      coming = ask({ offset: offset + pageSize });
      coming.catch(() => {}); // told when its turn comes, if it does
    }
    const next = page(await answer, folder, offset);
    if (next.total !== total || next.items.length === 0) throw changedMeanwhile();
    for (const row of next.items.slice(0, wanted - offset)) {
      if (ids.has(row.id)) throw changedMeanwhile();
      ids.add(row.id);
      items.push(row);
    }
  }
}

type PageQuery = { offset?: number; ifRevision?: string | undefined };

function pageQuery(folder: string, { offset, ifRevision }: PageQuery): string {
  const query = new URLSearchParams({ folder, summary: "1", paged: "1", limit: String(pageSize) });
  if (offset) query.set("offset", String(offset));
  if (ifRevision) query.set("ifRevision", ifRevision);
  return query.toString();
}

function isUnchanged(answer: unknown): answer is { unchanged: true; revision: unknown } {
  return isRecord(answer) && answer.unchanged === true;
}

function changedMeanwhile() {
  return new Error(
    "This mail folder changed while older messages were loading. Check mail and try again. Your cached messages are preserved.",
  );
}
