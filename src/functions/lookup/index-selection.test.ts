import { expect, test } from "vitest";
import type { FormulaValue } from "../../formula/types";
import { indexReferenceSelection } from "./index-selection";

function chosen(height: number, width: number, row: FormulaValue, col?: FormulaValue) {
  const { contains } = indexReferenceSelection(height, width, row, col, col !== undefined);
  return Array.from({ length: height * width }, (_, position) => position).filter(contains);
}

test.each<[number, number, FormulaValue, FormulaValue | undefined, number[]]>([
  [3, 1, 2, undefined, [1]],
  [1, 4, 3, undefined, [2]], // one row: the only index is a column
  [3, 3, 2, 0, [3, 4, 5]],
  [2, 2, 0, 0, [0, 1, 2, 3]],
  [3, 1, 2.7, undefined, [1]],
  [3, 1, "2", undefined, [1]],
  [3, 1, true, undefined, [0]],
])("of %d x %d cells, row %j and column %j choose %j", (height, width, row, col, cells) => {
  expect(chosen(height, width, row, col)).toEqual(cells);
});

test("an index fails before the area is looked at", () => {
  expect(() => chosen(3, 3, -1)).toThrow("#VALUE!");
  expect(() => chosen(3, 3, 1)).toThrow("#REF!");
  expect(() => chosen(3, 3, 4, 1)).toThrow("#REF!");
});
