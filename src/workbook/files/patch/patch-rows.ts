// Edits a few rows in the text of a worksheet part. All others keep their bytes, and no tree
// ever holds them.

import { mostCells } from "../../../core/office/workbooks/open-workbook";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { packXml } from "../../../core/office/xml/write-xml";
import type { XmlElement } from "../../../core/office/xml/xml-tree";
import { parseCellRef, type CellPosition } from "../../../formula/cell-address";
import { mayHideMarkup } from "./stored-results";

// From more of them, parsing all is as quick.
const fewRows = 50;
const fewCells = 200; // each is looked for in the whole part

type Place = { start: number; end: number };

/**
 * The part with its cells at these addresses patched. `patch` sees a worksheet without any
 * other rows, and tells whether it changed something. Nothing for a part that isn't written as
 * nearly all programs do it, for cells outside its used range, and for texts that hide markup:
 * then all is to be patched again, in a whole worksheet.
 */
export function withPatchedRows(
  part: Uint8Array,
  addresses: readonly string[],
  patch: (worksheet: XmlElement) => boolean,
): Uint8Array | undefined {
  if (addresses.length > fewCells) return undefined;
  const bytes = Buffer.from(part.buffer, part.byteOffset, part.length);
  const numbers = new Set(addresses.map((address) => parseCellRef(address)!.row + 1));
  if (numbers.size > fewRows || mayHideMarkup(bytes)) return undefined;
  const sorted = [...numbers].sort((one, other) => one - other);
  const data = placeOfData(bytes);
  const rows = data && placesOfRows(bytes, sorted, data.start);
  if (!rows || !isRoomFor(addresses, bytes, data, rows)) return undefined;

  const shown = rows.map(({ start, end }) => bytes.subarray(start, end));
  const text = [bytes.subarray(0, data.start), ...shown, bytes.subarray(data.end)];
  const document = parseLargeXml(Buffer.concat(text), "Office XML");
  if (!patch(document.root)) return part;

  const written = packXml(document);
  if (mayHideMarkup(written)) return undefined; // a new text may hold what looks like a row
  const patched = placesOfRows(written, sorted, placeOfData(written)!.start)!;
  const pieces = [written.subarray(0, patched[0]!.start)];
  let done = data.start;
  rows.forEach(({ start, end }, at) => {
    const row = patched[at]!;
    pieces.push(bytes.subarray(done, start), written.subarray(row.start, row.end));
    done = end;
  });
  pieces.push(bytes.subarray(done, data.end), written.subarray(patched.at(-1)!.end));
  return Buffer.concat(pieces);
}

/** All rows together. */
function placeOfData(part: Buffer): Place | undefined {
  const [opening, closing] = ["<sheetData>", "</sheetData>"];
  const start = part.indexOf(opening);
  const end = part.lastIndexOf(closing);
  return start < 0 || end < 0 ? undefined : { start: start + opening.length, end };
}

/** Nothing where one of them has no cells, or comes twice. */
function placesOfRows(part: Buffer, numbers: readonly number[], from: number): Place[] | undefined {
  const places: Place[] = [];
  for (const number of numbers) {
    const opening = `<row r="${number}"`;
    const closing = "</row>";
    const start = part.indexOf(opening, places.at(-1)?.end ?? from);
    const last = part.indexOf(closing, start);
    const next = part.indexOf("<row", start + 1);
    if (start < 0 || last < 0 || (next >= 0 && next < last)) return undefined;
    if (part.lastIndexOf(opening) !== start) return undefined;
    places.push({ start, end: last + closing.length });
  }
  return places;
}

/** Whether each cell is in its row or can be added there, with the used range as it is. */
function isRoomFor(
  addresses: readonly string[],
  part: Buffer,
  data: Place,
  rows: readonly Place[],
): boolean {
  const last = usedCorner(part.toString("latin1", 0, data.start));
  if (!last) return false;
  let added = 0;
  for (const address of addresses) {
    const { row, col } = parseCellRef(address)!;
    const place = part.indexOf(`r="${address}"`, data.start); // whatever its other attributes
    const isInRow = rows.some(({ start, end }) => start <= place && place < end);
    if (row > last.row || col > last.col || (place >= 0 && !isInRow)) return false;
    if (place < 0) added += 1;
  }
  // Our own readers count the elements, also of cells that were emptied.
  return added === 0 || countCells(part) + added <= mostCells;
}

/** The last cell of the used range, which not every program names. */
function usedCorner(head: string): CellPosition | undefined {
  if (!head.includes("<dimension")) return { row: Infinity, col: Infinity };
  const named = /<dimension ref="(?:A1:)?([A-Z]{1,3}[1-9][0-9]{0,6})"\/>/.exec(head);
  return named ? parseCellRef(named[1]!) : undefined;
}

/** At least as many as there are: cells may have no attributes, and columns begin alike. */
function countCells(part: Buffer): number {
  let count = 0;
  for (let at = part.indexOf("<c"); at >= 0; at = part.indexOf("<c", at + 1)) count += 1;
  return count;
}
