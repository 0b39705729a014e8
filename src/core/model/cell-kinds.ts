// How drafts and files keep the cells of large workbooks: what many cells have besides their
// content, such as the same number format, is stated once and not with every cell.

import { entryNames, rememberEntryNames } from "./entry-names";
import type { WorkbookContent } from "./document-model";

/** Above so many bytes of JSON. Smaller workbooks are kept as they are. */
export const longestPlainJson = 4 * 1024 * 1024;

/** The same for the longest that pages can take, where every cell states all again. */
export const longestOpenJson = 48 * 1024 * 1024;

type Cell = { value?: unknown; formula?: unknown; note?: unknown; kind?: unknown };
type Cells = Record<string, Cell>;
type Sheet = WorkbookContent["sheets"][number] & { readonly cells: Cells };

/** No cell has this address, so a program that doesn't know it refuses the cells. */
const kindsEntry = "kinds";

const known = new WeakMap<Cells, Cells>();

/** Each cell says which kind of the list it is. */
export function withKindsOnce<Model extends WorkbookContent>(model: Model): Model {
  const sheets = (model.sheets as readonly Sheet[]).map((sheet) => {
    const cells = known.get(sheet.cells) ?? ofKinds(sheet.cells);
    known.set(sheet.cells, cells);
    return { ...sheet, cells };
  });
  return { ...model, sheets };
}

function ofKinds(cells: Cells): Cells {
  const kinds: object[] = [];
  const numbers = new Map<string, number>();
  const changed: Record<string, unknown> = { [kindsEntry]: kinds };
  const addresses = entryNames(cells);
  for (const address of addresses) {
    const { value, formula, note, ...rest } = cells[address]!;
    const text = JSON.stringify(rest);
    let kind = numbers.get(text);
    if (kind === undefined) numbers.set(text, (kind = kinds.push(rest) - 1));
    changed[address] = { value, formula, note, ...(text !== "{}" && { kind }) };
  }
  rememberEntryNames(changed, [kindsEntry, ...addresses]);
  return changed as Cells;
}

/**
 * The workbook that was kept, whichever way. Fails for a stranger's small file whose cells share
 * more than the memory holds.
 */
export function withKindsInCells<Model>(kept: Model): Model {
  const { sheets } = (kept ?? {}) as { sheets?: unknown };
  if (!Array.isArray(sheets)) return kept;
  const room = { left: longestOpenJson };
  return { ...kept, sheets: sheets.map((sheet) => withOwnKinds(sheet, room)) };
}

function withOwnKinds(sheet: Partial<Sheet> | null, room: { left: number }): unknown {
  const kinds: unknown = sheet?.cells?.[kindsEntry];
  if (!Array.isArray(kinds)) return sheet;
  const lengths = kinds.map((kind) => JSON.stringify(kind).length);
  const { [kindsEntry]: _, ...cells } = sheet!.cells!;
  for (const address in cells) {
    const { kind, ...content } = cells[address]!;
    room.left -= lengths[Number(kind)] ?? 0;
    if (room.left < 0) throw new Error("This workbook is too large to be opened.");
    cells[address] = { ...content, ...(kinds[Number(kind)] as object) };
  }
  return { ...sheet, cells };
}
