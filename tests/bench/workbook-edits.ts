// Edits of a workbook of 5 × 18,000 cells, 5,000 of them formulas that also read another
// worksheet: what each costs before it is checked and drawn, compared with copying the
// whole model once.

import { enterCellText } from "../../src/workbook/edits/cells/cell-input";
import { setWorksheetDataFeature } from "../../src/workbook/edits/worksheets/data-feature";
import { pasteCells } from "../../src/workbook/edits/cells/paste-cells";
import { renameWorksheet } from "../../src/workbook/edits/worksheets/rename-worksheet";
import {
  deleteShownRows,
  insertDeleteCells,
} from "../../src/workbook/edits/rows-and-columns/insert-and-delete";
import { sortRange } from "../../src/workbook/edits/cells/sort-range";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { milliseconds, printFigure } from "./lib/figures";
import { workbookWithFormulas } from "./lib/large-workbook";

const model = workbookWithFormulas();
const checked = setWorksheetDataFeature(model, 0, "validations", [
  {
    ref: "A1:J1000",
    type: "textLength",
    allowBlank: true,
    message: "",
    operator: "lessThan",
    values: ["99"],
  },
]);
const filtered = setWorksheetDataFeature(model, 0, "autoFilter", {
  ref: "A1:J1800",
  columns: [{ column: 0, operator: "notBlank", values: [] }],
});
const everyOther = (address: string) => (Number(address.slice(1)) % 2 === 0 ? "" : "shown");
const pasted = (rows: number) => ({
  text: Array.from({ length: rows }, (_, row) => `${row}\ttext\t1.5\t=A1\t\tx\ty\tz\t0\tlast`).join(
    "\n",
  ),
  read: () => "",
});

const comparison = milliseconds(structuredClone<WorkbookModel>, () => model);

/** `mark` is how many copies of the model the edit may cost. */
function measure(scenario: string, mark: number, edit: () => WorkbookModel) {
  printFigure(scenario, { time: milliseconds(edit, () => undefined), comparison, mark });
}

measure("typing into a cell", 0.1, () => enterCellText(model, 0, "B7", "12"));
measure("pasting 1,000 fields", 0.2, () => pasteCells(model, 0, "A1", pasted(100)));
measure("pasting 10,000 fields", 0.3, () => pasteCells(model, 0, "A1", pasted(1_000)));
measure("the same under a rule", 0.6, () => pasteCells(checked, 0, "A1", pasted(1_000)));
measure("sorting 1,800 rows", 0.5, () => sortRange(model, 0, "A1:I1800"));
measure("renaming a worksheet", 1, () => renameWorksheet(model, 0, "Renamed"));
measure("inserting a row at the top", 1, () =>
  insertDeleteCells(model, 0, { axis: "row", kind: "insert", at: 0 }),
);
measure("deleting the 899 of 1,800 rows that a filter shows", 1.5, () =>
  deleteShownRows(filtered, 0, "A2:J1800", everyOther),
);
