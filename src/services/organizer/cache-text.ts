// The cache as the JSON text of its file. What other programs may have made of it is checked as it is
// read, once.

import { isRecord } from "../../core/model/is-record";
import type { OrganizerCache } from "./organizer-cache";

export function cacheText({ mail, ...cache }: OrganizerCache): Buffer {
  const { folders, pages, messages } = mail;
  const [byFolder, pagesOf, byId] = [folders, pages, messages].map(Object.fromEntries);
  const whole = { ...mail, folders: byFolder, pages: pagesOf, messages: byId };
  return Buffer.from(JSON.stringify({ version: 1, ...cache, mail: whole }));
}

export function cacheOf(text: string): OrganizerCache {
  const file = parsed(text);
  if (!isRecord(file) || file.version !== 1 || !isRecord(file.mail)) throw unreadable();
  const { version, mail, ...own } = file;
  const lists: Record<string, unknown> = { conflicts: [], ...own };
  for (const name of ["contacts", "calendar", "tasks", "pending", "conflicts"])
    assertRows(lists[name]);
  const { folders = {}, pages = {}, messages = {}, drafts = [], outbox = [] } = mail;
  const maps = [folders, pages, messages].map((records) => {
    if (!isRecord(records)) throw unreadable();
    return new Map(Object.entries(records));
  });
  for (const rows of [drafts, outbox, ...maps[0]!.values()]) assertRows(rows);
  const [byFolder, pagesOf, byId] = maps;
  return {
    updated: null,
    ...lists,
    mail: { ...mail, folders: byFolder, pages: pagesOf, messages: byId, drafts, outbox },
  } as unknown as OrganizerCache;
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (cause) {
    throw unreadable({ cause });
  }
}

function assertRows(rows: unknown): void {
  if (!Array.isArray(rows) || !rows.every(isRow)) throw unreadable();
}

/** A record that can be found again. */
export function isRow(value: unknown): value is { id: string; [field: string]: unknown } {
  return isRecord(value) && typeof value.id === "string";
}

function unreadable(options?: ErrorOptions) {
  return new Error("The organizer cache cannot be read. Your files are preserved.", options);
}
