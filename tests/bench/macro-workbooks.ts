// What a macro's own work on a workbook costs. It must not depend on how much else is there,
// nor on whether cells are read one by one.

import { createVbaSession } from "../../src/vba/runtime/session";
import type { WorkbookModel, WorksheetCell } from "../../src/workbook/model/workbook-model";
import { largeWorkbook } from "../../src/workbook/testing/sample-workbook";
import { printBeside } from "./lib/figures";

const rows = 2_500;

/** A macro's run in a session that is warm. */
function warmRun(body: string, model: WorkbookModel): () => void {
  const source = `Sub Main()\nDim i As Long, x\n${body}\nEnd Sub`;
  const main = { name: "Main", type: "standard", source } as const;
  const session = createVbaSession({ modules: [main] }, { maxSteps: 200_000 });
  const run = () => void session.run("Main.Main", model);
  for (let times = 0; times < 10; times++) run();
  return run;
}

const readEach = `For i = 1 To ${rows}\nx = Cells(i, 1).Value\nNext`;
printBeside(
  "2,500 cells read one by one in a workbook of 60,000, beside one of 1,000",
  1.5,
  warmRun(readEach, largeWorkbook(3, 20_000)),
  warmRun(readEach, largeWorkbook(1, 1_000)),
);

const cells: Record<string, WorksheetCell> = { A1: { value: 1, type: "number" } };
for (let row = 2; row <= rows; row++) cells[`A${row}`] = { formula: `=A${row - 1}+1` };
const chain: WorkbookModel = { kind: "workbook", sheets: [{ name: "Chain", cells }] };
printBeside(
  "the same where each formula builds on the one above, beside reading one range",
  10,
  warmRun(readEach, chain),
  warmRun(`x = Range("A1:A${rows}").Value`, chain),
);

const large = largeWorkbook(3, 20_000);
printBeside(
  "2,500 cells written one by one in a workbook of 60,000, beside one of 1,000",
  10, // the list of a worksheet's cells is copied once
  warmRun(`For i = 1 To ${rows}\nCells(i, 1).Value = i\nNext`, large),
  warmRun(`For i = 1 To ${rows}\nCells(i, 1).Value = i\nNext`, largeWorkbook(1, 1_000)),
);
