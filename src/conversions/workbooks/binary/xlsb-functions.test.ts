/*
 * Checks the function table of binary workbooks: its names, its unique numbers, and the argument
 * types it gives or refuses for a count.
 */
import { expect, test } from "vitest";
import { zezavavFormulaNames } from "../../../functions/families";
import { argumentTypes, xlsbFunctions } from "./xlsb-functions";

test("binary workbooks can hold every function, each under its own number", () => {
  expect([...xlsbFunctions.keys()].sort()).toEqual(zezavavFormulaNames);
  // Functions without a number drop out here, so 122 counts only those that have one.
  const ids = [...xlsbFunctions.values()].flatMap(({ id }) => id ?? []);
  expect(new Set(ids).size).toBe(ids.length);
  expect(ids).toHaveLength(122);
});

// One letter for each argument; in `SUMIFS` the pair `rv` repeats.
test.each([
  ["VLOOKUP", 4, "vaav"],
  ["SUMIFS", 5, "rrvrv"],
  ["ROW", 0, ""],
  ["TODAY", 0, ""],
  ["SUM", 255, "a".repeat(255)],
])("%s takes %i arguments", (name, count, types) => {
  expect(argumentTypes(xlsbFunctions.get(name)!, count)).toBe(types);
});

test.each([
  ["IF", 1],
  ["IFS", 3], // pairs only
  ["SUM", 256],
  ["TODAY", 1],
  ["LEFT", 3],
])("%s doesn't take %i arguments", (name, count) => {
  expect(() => argumentTypes(xlsbFunctions.get(name)!, count)).toThrow(
    "Wrong number of XLSB function arguments.",
  );
});
