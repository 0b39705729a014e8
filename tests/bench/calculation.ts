// Calculating workbooks, each scenario beside the time it may take.

import { assertWorkbookCalculation } from "../../src/calculation/assert-calculation";
import { smallWorkbook, type TypedCells } from "../../src/calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../src/calculation/worksheet-engine";
import type { WorkbookModel } from "../../src/workbook/model/workbook-model";
import { amount } from "../lib/trial";
import { bestTime, printFigure, printTime } from "./lib/figures";

/** Rows of money in and out, with the balance in column D. */
function balance(rows: number): WorkbookModel {
  const cells: TypedCells = { D1: 100 };
  for (let row = 2; row <= rows; row++) {
    cells[`B${row}`] = (row * 37) % 100;
    cells[`C${row}`] = (row * 17) % 90;
    cells[`D${row}`] = `=IF(B${row}="","",ROUND(D${row - 1}+B${row}-C${row},2))`;
  }
  return smallWorkbook({ Sheet1: cells });
}

/** Asks for the formulas in this order. */
function calculate({ sheets }: WorkbookModel, addresses: readonly string[]): void {
  const { name, cells } = sheets[0]!;
  const engine = createWorksheetEngine({ sheets }, name);
  for (const address of addresses) engine.evaluate(cells[address]!.formula!, address);
}

const rows = balance(5_000);
const formulas = Object.keys(rows.sheets[0]!.cells).filter((cell) => /D(?!1$)/.test(cell));
const upwards = formulas.toReversed();
// Warmed up together, or the second way would pay for what the first has not compiled.
for (let run = 0; run < amount(10); run++)
  for (const order of [formulas, upwards]) calculate(rows, order);
const forwards = printTime("a balance of 5,000 rows, first cell first", 150, () =>
  calculate(rows, formulas),
);
const backwards = bestTime(() => calculate(rows, upwards));
printFigure("the same, last cell first", { time: backwards, comparison: forwards, mark: 2.5 });

/** Numbers in A, words in B and, in column D, as many formulas as fit into one budget. */
function overRanges(count: number, formula: (row: number) => string): WorkbookModel {
  const cells: TypedCells = {};
  for (let row = 1; row <= 10_000; row++) {
    cells[`A${row}`] = row;
    cells[`B${row}`] = `word ${row % 50}`;
  }
  for (let row = 1; row <= count; row++) cells[`D${row}`] = formula(row);
  return smallWorkbook({ Sheet1: cells });
}

/** The largest workbook of its kind that one budget can calculate. */
function fullBudget(formula: (row: number) => string): WorkbookModel {
  let [most, tooMany] = [1, amount(10_000, 2)];
  while (tooMany - most > 1) {
    const count = (most + tooMany) >> 1;
    if (isWithinLimit(overRanges(count, formula))) most = count;
    else tooMany = count;
  }
  return overRanges(most, formula);
}

function isWithinLimit(model: WorkbookModel): boolean {
  try {
    assertWorkbookCalculation(model);
    return true;
  } catch {
    return false;
  }
}

const overTenThousandCells: [string, (row: number) => string][] = [
  ["sums of different ranges", (row) => `=SUM(A${row}:A${row + 9_900})`],
  ["conditional counts", (row) => `=COUNTIF(A1:A10000,"<>${row}")`],
];
for (const [scenario, formula] of overTenThousandCells) {
  const model = fullBudget(formula);
  const count = Object.keys(model.sheets[0]!.cells).filter((cell) => cell.startsWith("D")).length;
  printTime(`${count} ${scenario} over 10,000 cells`, 1_000, () =>
    assertWorkbookCalculation(model),
  );
}

const hostile = ["a", "(", '"', "SUM(", "1+", "-", "A1:", "IF(A1=", "(A1=0)="];
const times = hostile.map((piece) => {
  const formula = `=${piece.repeat(8_192 / piece.length)}`;
  const { sheets } = smallWorkbook({ Sheet1: { B1: formula } });
  return {
    piece,
    time: bestTime(() => createWorksheetEngine({ sheets }, "Sheet1").evaluate(formula, "B1")),
  };
});
for (const { piece, time } of times)
  printFigure(`8,192 characters of ${JSON.stringify(piece)}`, { time, comparison: 5, mark: 1 });

// Each level is printed and read again, with all that stands inside it.
const nested = `=${"-SUM(".repeat(120)}${"1+".repeat(3_500)}1${")".repeat(120)}`;
printTime("a long sum within 120 others", 1_000, () =>
  createWorksheetEngine(rows, "Sheet1").evaluateForDisplay(nested, "A1"),
);

function callFunctions(cells: number): () => void {
  const typed: TypedCells = {};
  for (let row = 1; row <= cells; row++) typed[`A${row}`] = row;
  const model = smallWorkbook({ Sheet1: typed });
  return () => {
    for (let call = 1; call <= 1_000; call++)
      createWorksheetEngine(model, "Sheet1").evaluate(`=SUM('Sheet1'!A1,${call})`, "B2");
  };
}

const few = printTime("1,000 calls, a calculator each, among 100 cells", 100, callFunctions(100));
const many = bestTime(callFunctions(amount(100_000)));
printFigure("the same among 100,000 cells", { time: many, comparison: few, mark: 1.5 });
