/*
 * Tests which rows a filter hides, through a reader backed by a small table of cells. Both
 * functions are asked about the same filter and must agree.
 */
import { expect, test } from "vitest";
import type { AutoFilter } from "../model/data-rules";
import { filteredRows, rowPassesFilter } from "./filter";

const values: Record<string, string | number> = { A2: "Apples", B2: 3, A3: "Pears", B3: 9, A4: "" };
const read = (address: string) => values[address] ?? "";

const autoFilter: AutoFilter = {
  ref: "A1:B4",
  columns: [
    { column: 0, operator: "notBlank", values: [] },
    { column: 1, operator: "greaterThan", values: ["5"] },
  ],
};

test("a row is shown when it passes every column", () => {
  // Rows count from 0: row 1 fails because 3 is not above 5, and row 3 because A4 is empty.
  expect([...filteredRows({ autoFilter }, read)]).toEqual([1, 3]);
  const shown = [0, 1, 2, 3, 4].filter((row) => rowPassesFilter({ autoFilter }, row, read));
  expect(shown).toEqual([0, 2, 4]);
});

test("without conditions nothing is read or counted", () => {
  // Its 199,999 data rows exceed the limit, but without conditions the result comes before the
  // count.
  const open = { autoFilter: { ref: "A1:A200000", columns: [] } };
  expect(filteredRows(open, read).size).toBe(0);
  const tooTall = { autoFilter: { ...autoFilter, ref: "A1:B100002" } };
  expect(() => filteredRows(tooTall, read)).toThrow("Filter up to 100,000 data rows per workbook.");
});
