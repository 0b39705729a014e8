import { expect, test } from "vitest";
import { dataRange, getColIndex, getColName, parseCellRef } from "./cell-address";

test.each([
  ["A1", { row: 0, col: 0 }],
  ["xfd1048576", { row: 1_048_575, col: 16_383 }],
  ["A007", { row: 6, col: 0 }], // leading zeros are allowed
  ["A0", { row: -1, col: 0 }], // the caller checks the grid
  ["$A$1", undefined],
  ["A", undefined],
  ["12", undefined],
  ["A1 ", undefined],
  ["", undefined],
  ["!1", undefined], // "!" is "A" without its letter bit
])("parseCellRef(%j) is %j", (text, expected) => {
  expect(parseCellRef(text)).toEqual(expected);
});

test("column letters and indexes are inverse", () => {
  expect([0, 25, 26, 701, 702, 16_383].map(getColName)).toEqual([
    "A",
    "Z",
    "AA",
    "ZZ",
    "AAA",
    "XFD",
  ]);
  for (let index = -1; index < 16_384; index += 7)
    expect(getColIndex(getColName(index))).toBe(index);
});

test("a data range runs from its top-left to its bottom-right cell", () => {
  expect(dataRange("b2:C4")).toEqual({ start: { row: 1, col: 1 }, end: { row: 3, col: 2 } });
  expect(dataRange("B2")).toEqual({ start: { row: 1, col: 1 }, end: { row: 1, col: 1 } });
  for (const wrong of ["A1:B2:C3", "B2:A1", "A2:B1", "A0", "XFE1", "A1:", "$A$1", ""])
    expect(() => dataRange(wrong)).toThrow(
      "Choose a range from its top-left to bottom-right cell.",
    );
});
