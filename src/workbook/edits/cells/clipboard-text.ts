// Cells as the plain text of a clipboard: lines of fields with tabs between them. A field with
// a line break or a tab of its own stands in quotes, as most programs write it.

import { sameValue } from "../../../core/model/same-value";

/** A text that is copied alone is for letters and documents as well, and has no quotes. */
export function clipboardText(rows: readonly (readonly string[])[]): string {
  if (rows.length === 1 && rows[0]!.length === 1) return rows[0]![0]!;
  const text = joined(rows, /[\t\n]/);
  // Quotation marks in texts can look like those around a field. That is rare, and `""""` for a
  // ditto mark is no sight for a letter.
  return sameValue(clipboardRows(text), rows) ? text : joined(rows, /[\t\n]|^"/);
}

function joined(rows: readonly (readonly string[])[], needsQuotes: RegExp): string {
  const written = (field: string) =>
    needsQuotes.test(field) ? `"${field.replaceAll('"', '""')}"` : field;
  return rows.map((fields) => fields.map(written).join("\t")).join("\n");
}

/** Quotes around anything else were typed, and belong to the text. */
export function clipboardRows(text: string): string[][] {
  const source = text.replaceAll("\r", "").replace(/\n$/, "");
  const rows: string[][] = [[]];
  for (let at = 0; ;) {
    const { field, end } = quotedField(source, at) ?? plainField(source, at);
    rows.at(-1)!.push(field);
    if (end === source.length) return rows;
    if (source[end] === "\n") rows.push([]);
    at = end + 1;
  }
}

type Field = { field: string; end: number };

function plainField(source: string, at: number): Field {
  fieldEnd.lastIndex = at;
  const end = fieldEnd.exec(source)?.index ?? source.length;
  return { field: source.slice(at, end), end };
}

const fieldEnd = /[\t\n]/g;

/** Behind a ditto mark, which stands alone in its field. A text may begin with a line break. */
const beginsOtherCells = /^(?=[\t\n])(?:[^]*\t|[^]*\n$)/;

function quotedField(source: string, at: number): Field | undefined {
  if (source[at] !== '"') return undefined;
  let end = source.indexOf('"', at + 1);
  while (end > 0 && source[end + 1] === '"') end = source.indexOf('"', end + 2);
  const isClosed = end > 0 && (end + 1 === source.length || /[\t\n]/.test(source[end + 1]!));
  const content = source.slice(at + 1, end);
  if (!isClosed || !/[\t\n]|""/.test(content) || beginsOtherCells.test(content)) return undefined;
  return { field: content.replaceAll('""', '"'), end: end + 1 };
}
