// Filling two cells of a large workbook, and Flash Fill over a full column. Both are
// compared with the time that nobody notices, or still waits for.

import { cellName } from "../../src/formula/cell-address";
import type { WorksheetCell } from "../../src/workbook/model/workbook-model";
import { fillWorksheet } from "../../src/workbook/fill/fill-worksheet";
import { flashFillWorksheet } from "../../src/workbook/fill/flash-fill-worksheet";
import { largeWorkbook } from "../../src/workbook/testing/sample-workbook";
import { milliseconds, printFigure } from "./lib/figures";

const large = largeWorkbook(5, 20_000);

printFigure("fill two cells among 100,000", {
  time: milliseconds(
    (model) => fillWorksheet(model, 0, "A1:A3", "down"),
    () => large,
  ),
  comparison: 30,
  mark: 1,
});

const names = ["John Smith", "Ann Lee", "mary jane watson", "Bob O'Neil"];

/** Names, numbers and dates in A to H, and examples at the top of I. */
function sources(rows: number) {
  const cells: Record<string, WorksheetCell> = {};
  for (let row = 0; row < rows; row++)
    for (let col = 0; col < 8; col++)
      cells[cellName(row, col)] =
        col % 4 === 3
          ? { value: 40_000 + row, format: { numberFormat: "date" } }
          : col % 2 === 0
            ? { value: `${names[(row + col) % 4]} ${row}`, type: "text" }
            : { value: row * (col + 1) };
  cells.I1 = { value: "J. SMITH-0", type: "text" };
  cells.I2 = { value: "A. LEE-1", type: "text" };
  return { kind: "workbook" as const, sheets: [{ name: "Sheet1", cells }] };
}

/** More cells than a worksheet may store, which is refused at the very end. */
printFigure("Flash Fill over 20,000 rows with 8 full sources", {
  time: milliseconds(
    (model) => {
      try {
        flashFillWorksheet(model, 0, "I1:I20000", { sourceRef: "A1:H20000" });
      } catch (refusal) {
        if (!String(refusal).includes("exceeds 20,000 stored cells")) throw refusal;
      }
    },
    () => sources(20_000),
    5,
  ),
  comparison: 1_000,
  mark: 1,
});

printFigure("the same with as many as a worksheet can store", {
  time: milliseconds(
    (model) => flashFillWorksheet(model, 0, "I1:I20000", { sourceRef: "A1:H20000" }),
    () => sources(2_222),
    5,
  ),
  comparison: 1_000,
  mark: 1,
});
