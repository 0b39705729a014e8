// How long the looks of the cells on the screen take: conditional formats, number formats.

import { cellName } from "../../src/formula/cell-address";
import { formatCellValue } from "../../src/workbook/formats/format-cell-value";
import { effectiveCellFormat } from "../../src/workbook/look/effective-cell-format";
import type { ConditionalFormatRule } from "../../src/workbook/model/data-rules";
import type { CellFormat, WorksheetModel } from "../../src/workbook/model/workbook-model";
import { milliseconds, printFigure } from "./lib/figures";

const frame = 16; // milliseconds between two pictures of a screen

const visible = Array.from({ length: 1_000 }, (_, at) => cellName(at >> 4, at & 15));

/** A new record each time, as after an edit. */
function sheet(conditionalFormats: ConditionalFormatRule[], format?: CellFormat): WorksheetModel {
  const cells = Object.fromEntries(
    visible.map((address, at) => [address, { value: at * 1.25, ...(format && { format }) }]),
  );
  return { name: "Sheet1", cells, conditionalFormats };
}

const rules = <Rule extends ConditionalFormatRule>(count: number, rule: (at: number) => Rule) =>
  Array.from({ length: count }, (_, at) => rule(at));

const comparisons = rules(100, (at) => ({
  ref: "A1:P100",
  operator: at % 2 ? "lessThan" : "between",
  values: [String(at * 3), String(at * 5)],
  format: { fill: "#ffeeaa" },
}));
const texts = rules(100, (at) => ({
  ref: "A1:P100",
  operator: "contains",
  values: [`text ${at}`],
  format: { bold: true },
}));

function measureLooks(scenario: string, conditionalFormats: ConditionalFormatRule[]) {
  const looks = (record: WorksheetModel) =>
    visible.map((address) => effectiveCellFormat(record, address, record.cells[address]!.value));
  const time = milliseconds(looks, () => sheet(conditionalFormats));
  printFigure(`1,000 visible cells under ${scenario}`, { time, comparison: frame, mark: 1 });
}

measureLooks("100 comparison rules", comparisons);
measureLooks("100 rules for texts", texts);

for (const date1904 of [false, true])
  for (const formatCode of ["#,##0.00;[Red]-#,##0.00", "yyyy-mm-dd hh:mm"]) {
    const record = sheet([], { numberFormat: "custom", formatCode });
    const texts = () =>
      visible.map((address) => {
        const { value, format } = record.cells[address]!;
        return formatCellValue(value, format, { date1904 });
      });
    const time = milliseconds(texts, () => undefined);
    const system = date1904 ? " from 1904" : "";
    printFigure(`1,000 texts with ${formatCode}${system}`, { time, comparison: frame, mark: 1 });
  }
