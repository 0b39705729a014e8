import { expect, test } from "vitest";
import { dataRange } from "../../formula/cell-address";
import { areaText } from "../../formula/cell-area";
import type { FormulaValue } from "../../formula/types";
import { indexedPart } from "./index-selection";

const chosen = (area: string, row: FormulaValue, col?: FormulaValue) =>
  areaText(indexedPart(dataRange(area), row, col));

test.each<[string, FormulaValue, FormulaValue | undefined, string]>([
  ["B2:B4", 2, undefined, "B3:B3"],
  ["B2:E2", 3, undefined, "D2:D2"], // one row: the only index is a column
  ["B2:D4", 2, 0, "B3:D3"],
  ["B2:C3", 0, 0, "B2:C3"],
  ["B2:B4", 2.7, undefined, "B3:B3"],
  ["B2:B4", "2", undefined, "B3:B3"],
  ["B2:B4", true, undefined, "B2:B2"],
])("of %s, row %j and column %j are %s", (area, row, col, cells) => {
  expect(chosen(area, row, col)).toBe(cells);
});

test("an index fails before the area is looked at", () => {
  expect(() => chosen("A1:C3", -1)).toThrow("#VALUE!");
  expect(() => chosen("A1:C3", 1)).toThrow("#REF!");
  expect(() => chosen("A1:C3", 4, 1)).toThrow("#REF!");
});
