// Lists that come from a server. One odd row never hides the others: its texts are shortened and
// mended, and only a row that can't be read at all is left out.

import { isRecord } from "./is-record";
import { cutText } from "./text/cut-text";

/** What `read` makes of each row. Of rows with the same key, the first counts. */
export function readableRows<Row>(
  list: readonly unknown[],
  read: (row: Record<string, unknown>) => Row | undefined,
  keyOf?: (row: Row) => unknown,
): Row[] {
  const rows = list
    .map((value) => (isRecord(value) ? read(value) : undefined))
    .filter((row) => row !== undefined);
  if (!keyOf) return rows;
  const first = new Map<unknown, Row>();
  for (const row of rows) if (!first.has(keyOf(row))) first.set(keyOf(row), row);
  return [...first.values()];
}

type RowWithId = { id: string; [field: string]: unknown };

/**
 * Rows whose fields are looked at only as they are shown: they need no more than their id. It may
 * come again, as for each day of an appointment that repeats.
 */
export function rowsWithId(list: readonly unknown[]): RowWithId[] {
  return readableRows(list, (row) => (typeof row.id === "string" ? (row as RowWithId) : undefined));
}

/** At most `longest` UTF-16 units of a text, without halves of characters. */
export function readableText(value: unknown, longest: number): string {
  if (typeof value !== "string") return "";
  return cutText(value, longest)
    .replace(/\p{Surrogate}$/u, "")
    .replace(/\p{Surrogate}/gu, "\ufffd");
}
