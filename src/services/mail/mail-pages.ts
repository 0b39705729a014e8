// Reads a folder's summaries page by page. Mail arrives and goes while pages are read: they
// count only when all of them are of one revision of the folder. A page that isn't one never takes
// the place of anything that is kept.

import { isRecord } from "../../core/model/is-record";
import type { MailPageView, MailSummary } from "../../core/model/mail";
import { isMailId } from "../../core/model/mail-id";
import { readableRows, readableText } from "../../core/model/server-rows";
import type { MailPageMetadata } from "../organizer/organizer-cache";
import { withKeptRows } from "../organizer/same-rows";

export const pageSize = 200;
const mostSummaries = 10_000; // kept of each folder
const largestPage = 2 * 1024 * 1024; // UTF-16 units of its JSON text
const largestTotal = 1_000_000;

/** In UTF-16 units. */
const longestTexts = { subject: 64_000, body: 1_000, from_address: 64_000, to_address: 64_000 };

/** What is left of long rows where a page is too large. */
const shownTexts = [...Object.keys(longestTexts), "cc_address", "created_at"];
const longestShown = 1_000; // in UTF-16 units

type MailPage = {
  items: MailSummary[];
  /** How many rows the server sent, with those that nobody can read. */
  count: number;
  /** How many the folder has there. */
  total: number;
  revision: string | undefined;
};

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

/** A page as the server sent it. */
export function page(value: unknown, folder: string, offset = 0): MailPage {
  const { items: rows, total, revision } = isRecord(value) ? value : {};
  if (!Array.isArray(rows) || rows.length > pageSize)
    throw new Error("Invalid message page. Cached mail is preserved.");
  const count = rows.length;
  const all = total ?? offset + count;
  const isWhole =
    isTotal(all) && all >= offset + count && count === Math.min(pageSize, all - offset);
  if (!isWhole || (revision !== undefined && !isRevision(revision)))
    throw new Error("Invalid message page bounds. Cached mail is preserved.");
  const items = readableRows(
    rows,
    (row) => summaryOf(row, folder),
    ({ id }) => id,
  );
  const isSmall = items.every(isPlain) || JSON.stringify(items).length <= largestPage;
  return { items: isSmall ? items : items.map(shortened), count, total: all, revision };
}

/** Nothing for a row that leads nowhere, or into another folder. */
function summaryOf(row: Record<string, unknown>, folder: string): MailSummary | undefined {
  const { id } = row;
  if (!isMailId(id) || (row.folder ?? folder) !== folder) return undefined;
  const summary: MailSummary = { ...row, id };
  for (const [field, longest] of Object.entries(longestTexts))
    if (summary[field] != null) summary[field] = readableText(summary[field], longest);
  return summary;
}

/** Whatever its characters, a page of such rows is not too large. That saves encoding it. */
function isPlain(row: MailSummary): boolean {
  let longest = 0;
  for (const [name, value] of Object.entries(row)) {
    if (typeof value === "object" && value !== null) return false;
    longest += 6 * (name.length + String(value).length) + 6; // as if all were escaped
  }
  return longest <= largestPage / pageSize - 10;
}

function shortened(row: MailSummary): MailSummary {
  if (isPlain(row)) return row;
  const texts = shownTexts.map((field) => [field, readableText(row[field], longestShown)]);
  return { id: row.id, ...Object.fromEntries(texts) };
}

function isTotal(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) <= largestTotal;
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
  const before = kept.length;
  let start: MailPage;
  if (more) {
    if (!metadata || !mailPageView(kept, metadata).hasMore) return unchanged;
    if (!known)
      throw new Error(
        "Older mail needs a server that supports consistent message pages. Cached messages remain available.",
      );
    start = { items: [...kept], count: before, total: metadata.total, revision: known };
  } else {
    const first = await ask({ ifRevision: known });
    if (isUnchanged(first)) {
      if (!known || first.revision !== known)
        throw new Error("Invalid unchanged mail response. Cached mail is preserved.");
      return unchanged;
    }
    start = page(first, folder);
  }

  const { revision } = start;
  const wanted = Math.min(more ? before + pageSize : before, mostSummaries);
  let all = start;
  if (revision && start.items.length < wanted && start.count < start.total) {
    all = await withPages(ask, folder, { start, wanted });
    const last = await ask({ ifRevision: revision });
    if (!isUnchanged(last) || last.revision !== revision) throw changedMeanwhile();
  }
  const items = all.items.slice(0, mostSummaries);
  // Where all was read, nothing older is left to ask for, also when some of it couldn't be read.
  const isWhole = all.count >= all.total && items.length === all.items.length;
  const total = isWhole ? items.length : all.total;
  return {
    items: withKeptRows(kept, items),
    metadata: { total, revision, updated: Date.now() },
    changed: true,
  };
}

/**
 * Reads on until there are as many rows as wanted, or to the end. Each page is on its way while the
 * one before it is looked at. Where rows were left out, it begins with some that are here already.
 */
async function withPages(
  ask: (options: PageQuery) => Promise<unknown>,
  folder: string,
  { start, wanted }: { start: MailPage; wanted: number },
): Promise<MailPage> {
  const rows = new Map(start.items.map((row) => [row.id, row]));
  let { count, total } = start;
  let coming: Promise<unknown> | undefined;
  while (rows.size < wanted && count < total) {
    const answer = coming ?? ask({ offset: count });
    const next = count + pageSize;
    coming = next < Math.min(wanted, total) ? ask({ offset: next }) : undefined;
    coming?.catch(() => {}); // told when its turn comes, if it does
    const { items, ...read } = page(await answer, folder, count);
    for (const row of items) if (!rows.has(row.id)) rows.set(row.id, row);
    count += read.count;
    total = read.total;
  }
  return { ...start, items: [...rows.values()], count, total };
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
