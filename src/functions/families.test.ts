import { expect, test } from "vitest";
import { calculated } from "../calculation/testing/small-workbook";
import { zezavavFormulaNames } from "../formula/function-names";

test("some family computes every function that a formula may call", () => {
  const unknown = zezavavFormulaNames.filter((name) => calculated(`=${name}(1,1,1)`) === "#NAME?");
  expect(unknown).toEqual([]);
});
