/*
 * Checks relativeFormula with a formula, the cell it was written for and the cell it moves to, and
 * that an anchor with "$" is refused.
 */
import { expect, test } from "vitest";
import { relativeFormula } from "./relative-formula";

// From A2 to A1 the row of $A1 would fall to -1, and XFD is the last column, so both leave the
// grid.
test.each([
  ["=A1>0", "A1", "B3", "=B3>0"],
  ["=$A1+A$1+$A$1", "A1", "C4", "=$A4+C$1+$A$1"],
  ["=Sheet2!a1", "A1", "A2", "=Sheet2!A2"],
  ["='My Sheet'!B2:C3", "B2", "B3", "='My Sheet'!B3:C4"],
  ["=$A1", "A2", "A1", "=#REF!"],
  ["=XFD1", "A1", "B1", "=#REF!"],
  ["=LOG10(A1)+LOG10 (A1)", "A1", "A2", "=LOG10(A2)+LOG10 (A2)"],
  ["=A1B+A1.5+XYZ2024", "A1", "A2", "=A1B+A1.5+XYZ2024"], // names
])("%s, written for %s, is for %s %s", (formula, origin, target, expected) => {
  expect(relativeFormula(formula, origin, target)).toBe(expected);
});

test("an anchor is a plain address", () => {
  expect(() => relativeFormula("=A1", "$A$1", "B2")).toThrow("Invalid rule anchor.");
});
