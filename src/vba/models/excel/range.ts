// A range of cells.

import { assertVbaDisplayLocale } from "../../runtime/format/display-formats";
import { longNumber } from "../../runtime/values/numbers";
import { vbaFailure } from "../../runtime/values/failures";
import type { VbaValue } from "../../runtime/values/vba-value";
import { members, ownerMembers, readOnly, type Member } from "../object-kinds";
import { offsetRange, rangeItem, resizedRange } from "./addressing";
import { officeFormatFromCode } from "./cell-formats";
import { absoluteAddress, cellCount, rangeObject, rectangle, visitedCells } from "./cells";
import { columnWidth, rowHeight } from "./dimensions";
import { excelObject, type ExcelObjectKind, type RangeObject } from "./excel-object";
import { fillMembers } from "./fill";
import { rangeName, setRangeName } from "./names/range-names";
import { readFormula, readNumberFormat, readR1c1Formula, readText, readValue } from "./read-cells";
import type { WorkbookRun } from "./workbook-run";
import { clearContents, formatCells, writeCells } from "./write-cells";

type RangeMember = Member<WorkbookRun, RangeObject>;

const sheetMember = readOnly((_run: WorkbookRun, { sheet }: RangeObject) =>
  excelObject("sheet", { sheet }),
);

const numberFormat: RangeMember = {
  read: readNumberFormat,
  write(run, range, code) {
    if (typeof code !== "string") throw vbaFailure("NumberFormat needs a format code string.");
    formatCells(run, range, officeFormatFromCode(code), () => run.editedCell());
  },
};

export const rangeKind: ExcelObjectKind<"range"> = {
  members: members<WorkbookRun, RangeObject>({
    ...ownerMembers,
    parent: sheetMember,
    worksheet: sheetMember,

    value: {
      read: (run, range) => readValue(run, range, false),
      write: (run, range, value) => writeCells(run, range, value, "value"),
    },
    value2: {
      read: (run, range) => readValue(run, range, true),
      write: (run, range, value) => writeCells(run, range, value, "value"),
    },
    formula: {
      read: readFormula,
      write: (run, range, value) => writeCells(run, range, value, "formula"),
    },
    formular1c1: {
      read: readR1c1Formula,
      write: (run, range, value) => writeCells(run, range, value, "formulaR1c1"),
    },
    text: { read: readText },
    numberformat: numberFormat,
    // The same, where people write numbers as codes do.
    numberformatlocal: {
      read(run, range) {
        assertVbaDisplayLocale(run.locale);
        return numberFormat.read!(run, range);
      },
      write(run, range, code) {
        assertVbaDisplayLocale(run.locale);
        numberFormat.write!(run, range, code);
      },
    },
    clearcontents: act(clearContents),

    row: { read: (_run, { row }) => longNumber(row + 1) },
    column: { read: (_run, { col }) => longNumber(col + 1) },
    count: { read: (_run, range) => longNumber(cellCount(range)) },
    address: { read: (_run, range) => absoluteAddress(range) },
    name: { read: rangeName, write: setRangeName },

    cells: { call: rangeItem, takes: ["rowindex", "columnindex"] },
    offset: { call: offsetRange, takes: ["rowoffset", "columnoffset"] },
    resize: { call: resizedRange, takes: ["rowsize", "columnsize"] },
    rows: { read: (_run, range) => excelObject("dimension", { range, axis: "rows" }) },
    columns: { read: (_run, range) => excelObject("dimension", { range, axis: "columns" }) },
    rowheight: rowHeight,
    columnwidth: columnWidth,

    font: { read: (_run, range) => excelObject("format", { range, style: "font" }) },
    interior: { read: (_run, range) => excelObject("format", { range, style: "interior" }) },
    select: act((run, range) => run.select(range)),
    ...fillMembers,
  }),
  call: rangeItem,
  value: (run, range) => readValue(run, range, false),
  items(run, range) {
    const cells: RangeObject[] = [];
    let at = 0;
    const { start, end } = rectangle(range);
    const width = end.col - start.col + 1;
    for (const _ of visitedCells(run, range)) {
      const cell = { row: start.row + Math.floor(at / width), col: start.col + (at % width) };
      cells.push(rangeObject(range.sheet, { start: cell, end: cell }));
      at++;
    }
    return cells;
  },
};

/** A method without a result. */
function act(work: (run: WorkbookRun, range: RangeObject) => void): RangeMember {
  return {
    call(run, range): VbaValue {
      work(run, range);
      return undefined;
    },
  };
}
