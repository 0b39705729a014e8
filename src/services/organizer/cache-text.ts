// The cache as the JSON text of its file. It may hold 24 MiB, and each change writes all of
// it: so the text of a record is made once and kept with the record, which never changes.

import { isRecord } from "../../core/model/is-record";
import { takeTurns } from "../../workspace/turns";
import type { MailCache, OrganizerCache } from "./organizer-cache";

const texts = new WeakMap<object, string>();

export function recordText(record: object): string {
  let text = texts.get(record);
  if (text === undefined) {
    text = JSON.stringify(record);
    texts.set(record, text);
  }
  return text;
}

/** The bytes of the text. */
export async function cacheText(cache: OrganizerCache): Promise<Buffer> {
  const mail = {
    ...cache.mail,
    // So that the files attached to a letter are not encoded again as it is being written.
    drafts: cache.mail.drafts.map((draft) => new Map(Object.entries(draft))),
  };
  const pieces: (string | object)[] = [];
  addPieces(pieces, fields({ version: 1, ...cache, mail: fields(mail) }));
  const pause = takeTurns();
  const parts: string[] = [];
  let size = 0;
  for (const piece of pieces) {
    const part = typeof piece === "string" ? piece : recordText(piece);
    size += Buffer.byteLength(part);
    parts.push(part);
    const othersTurn = pause();
    if (othersTurn) await othersTurn;
  }
  // Joining them first would make one more text of this size.
  const bytes = Buffer.allocUnsafe(size);
  let at = 0;
  for (const part of parts) at += bytes.write(part, at);
  return bytes;
}

const fields = (record: object) => new Map<string, unknown>(Object.entries(record));

/** The text of lists and maps, and between it each record as it is, on a line of its own. */
function addPieces(pieces: (string | object)[], value: unknown): void {
  if (value instanceof Map) {
    let before = "{";
    for (const [name, inner] of value) {
      if (inner === undefined) continue;
      pieces.push(`${before}${JSON.stringify(name)}:\n`);
      addPieces(pieces, inner);
      before = ",";
    }
    pieces.push(before === "{" ? "{}" : "\n}");
  } else if (Array.isArray(value)) {
    value.forEach((inner, at) => {
      pieces.push(at === 0 ? "[\n" : ",\n");
      addPieces(pieces, inner);
    });
    pieces.push(value.length === 0 ? "[]" : "\n]");
  } else pieces.push(typeof value === "object" && value ? value : JSON.stringify(value));
}

/** Reads such a text. What other programs may have made of it is checked here, once. */
export async function cacheOf(text: string): Promise<OrganizerCache> {
  const file = await parsedInTurns(text).catch((cause: unknown) => {
    throw unreadable({ cause });
  });
  if (!isRecord(file) || file.version !== 1 || !isRecord(file.mail)) throw unreadable();
  const { version, mail, ...own } = file;
  const lists: Record<string, unknown> = { conflicts: [], ...own };
  for (const name of ["contacts", "calendar", "tasks", "pending", "conflicts"])
    assertRows(lists[name]);
  for (const name of ["providerCalendar", "providerTasks"])
    if (lists[name] !== undefined) assertRows(lists[name]);
  return { updated: null, ...lists, mail: mailOf(mail) } as unknown as OrganizerCache;
}

/** No text in JSON holds a line break, so a line that is a record can be read by itself. */
async function parsedInTurns(text: string): Promise<unknown> {
  const pause = takeTurns();
  const mark = `${crypto.randomUUID()} `;
  const records: unknown[] = [];
  const lines = text.split("\n");
  for (const [at, line] of lines.entries()) {
    const [, record, comma] = /^(\{.*\})(,?)$/s.exec(line) ?? [];
    if (!record) continue;
    try {
      lines[at] = `"${mark}${records.push(JSON.parse(record)) - 1}"${comma}`;
    } catch {
      continue; // several records, or none: they are read with the rest
    }
    const othersTurn = pause();
    if (othersTurn) await othersTurn;
  }
  return JSON.parse(lines.join("\n"), (_, value: unknown) =>
    typeof value === "string" && value.startsWith(mark)
      ? records[Number(value.slice(mark.length))]
      : value,
  );
}

function mailOf(mail: Record<string, unknown>): MailCache {
  const { folders = {}, pages = {}, messages = {}, drafts = [], outbox = [], ...others } = mail;
  const maps = [folders, pages, messages].map((records) => {
    if (!isRecord(records)) throw unreadable();
    return new Map(Object.entries(records));
  });
  for (const rows of [drafts, outbox, ...maps[0]!.values()]) assertRows(rows);
  for (const record of [...maps[1]!.values(), ...maps[2]!.values()])
    if (!isRecord(record)) throw unreadable();
  return {
    ...others,
    folders: maps[0],
    pages: maps[1],
    messages: maps[2],
    drafts,
    outbox,
  } as unknown as MailCache;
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
