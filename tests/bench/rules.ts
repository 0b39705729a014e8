// Rules with formulas that look at a whole column, in each of its cells: what a print, the
// grid and a paste take, beside what people wait for without noticing.

import { smallWorkbook, type TypedCells } from "../../src/calculation/testing/small-workbook";
import { printDocumentSteps } from "../../src/print/page/create-print-document";
import { SheetValues } from "../../src/screens/editors/spreadsheet/values/sheet-values";
import { pasteCells } from "../../src/workbook/edits/cells/paste-cells";
import type { WorkbookModel, WorksheetModel } from "../../src/workbook/model/workbook-model";
import { bestTime, milliseconds, printFigure } from "./lib/figures";

const longestSilence = 400; // milliseconds in which the main process answers nobody

function column(rows: number, rules: Partial<WorksheetModel>): WorkbookModel {
  const cells: TypedCells = {};
  for (let row = 1; row <= rows; row++) cells[`A${row}`] = `word ${(row * 7) % rows}`;
  const model = smallWorkbook({ Sheet1: cells });
  return { ...model, sheets: [{ ...model.sheets[0]!, ...rules }] };
}

const repeated = (rows: number): Partial<WorksheetModel> => ({
  conditionalFormats: [
    {
      kind: "formula",
      ref: `A1:A${rows}`,
      formula: `=COUNTIF($A$1:$A$${rows},A1)>1`,
      format: { bold: true },
    },
  ],
});

/** The longest time between two pauses. */
function longestStep(model: WorkbookModel): number {
  const steps = printDocumentSteps(model);
  let longest = 0;
  for (let isDone = false; !isDone;) {
    const start = performance.now();
    isDone = steps.next().done === true;
    longest = Math.max(longest, performance.now() - start);
  }
  return longest;
}

const printed = column(10_000, repeated(10_000));
longestStep(printed);
printFigure("longest silence while 10,000 rows under a rule are printed", {
  time: longestStep(printed),
  comparison: longestSilence,
  mark: 1,
});

/** As after an edit: everything on the screen is looked at anew. */
function screenful(model: WorkbookModel): void {
  const values = new SheetValues(model, 0, { editable: true });
  for (let row = 1; row <= 50; row++) values.format(`A${row}`);
}

const frame = 100; // milliseconds that an entry takes in a worksheet of 20,000 cells
const marked = column(20_000, repeated(20_000));
printFigure("what a rule over 20,000 cells adds to an entry", {
  time: bestTime(() => screenful(marked)),
  comparison: frame,
  mark: 1,
});

const unique = column(0, {
  validations: [
    {
      type: "custom",
      ref: "A1:A5000",
      formula: "=COUNTIF($A$1:$A$5000,A1)=1",
      allowBlank: true,
      message: "",
    },
  ],
});
const text = Array.from({ length: 5_000 }, (_, row) => `word ${row}`).join("\n");
printFigure("5,000 rows pasted under a rule", {
  time: milliseconds(
    () => pasteCells(unique, 0, "A1", { text, read: () => "" }),
    () => undefined,
  ),
  comparison: 1_000,
  mark: 1,
});
