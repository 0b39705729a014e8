// Walks through the cells of an XLSB worksheet. Their records hold no row, and the short ones no
// column either.

import { gridColumns } from "../../../core/model/cell-address";
import { uint32, xlsbRecordIds as ids, xlsbRecords, type XlsbRecord } from "./xlsb-records";

const damaged = "This workbook is damaged. The original file is unchanged.";

type XlsbCell = {
  row: number;
  col: number;
  header: Buffer; // column and style, as long records begin
};

/**
 * All records of a worksheet. With `foreign` it is one of another program, which may be long,
 * and the refusal speaks of the file.
 */
export function* xlsbCells(
  part: Uint8Array,
  { foreign = false } = {},
): Generator<{ record: XlsbRecord; cell?: XlsbCell }> {
  const fail: (sentence: string) => never = (sentence) => {
    throw new Error(foreign ? damaged : sentence);
  };
  let row: number | undefined;
  let col = -1;
  let isInside = false; // other parts of a worksheet use the same numbers for other things
  for (const record of xlsbRecords(part, { unlimited: foreign })) {
    const { id, payload } = record;
    if (id === ids.beginCells || id === ids.endCells) isInside = id === ids.beginCells;
    if (id === ids.row && isInside) {
      if (payload.length < 4) fail("Invalid XLSB row header.");
      row = payload.readUInt32LE(0);
      col = -1;
    }
    if (!isInside || id === ids.row || id > ids.lastShortCell) {
      yield { record };
      continue;
    }
    const isShort = id >= ids.firstShortCell;
    if (row === undefined || payload.length < (isShort ? 4 : 8)) fail("Invalid XLSB cached cell.");
    col = isShort ? col + 1 : payload.readUInt32LE(0);
    if (col >= gridColumns) fail("Invalid XLSB cell column.");
    const header = isShort
      ? Buffer.concat([uint32(col), payload.subarray(0, 4)])
      : payload.subarray(0, 8);
    yield { record, cell: { row, col, header } };
  }
}
