/*
 * Checks both directions of the R1C1 translation against tables of a formula, a zero-based row and
 * column, and the expected text, then the inputs that come back as they are or throw.
 */
import { expect, test } from "vitest";
import { a1ToR1c1, r1c1ToA1 } from "./r1c1";

// Positions count from zero, the notation from one: R[-1]C at row 4, column 2 means row index 3,
// printed as C4. At row 0 it means row -1, hence #REF!.
test.each([
  ["=R[-1]C", 4, 2, "=C4"],
  ["=R1C1", 7, 7, "=$A$1"],
  ["=RC[1]", 0, 0, "=B1"],
  ["=R[-1]C", 0, 0, "=#REF!"],
  ["=SUM(R1C1:R2C2)", 0, 0, "=SUM($A$1:$B$2)"],
  ["=rc", 3, 3, "=D4"],
  ["=R0C0+RC_Total+RC(1)+R1C1!A1", 0, 0, "=R0C0+RC_Total+RC(1)+R1C1!A1"],
  ["=RC[Amount]+RC[1]", 0, 0, "=RC[Amount]+B1"], // a table named RC
])("in A1 notation, %s at row %d and column %d is %s", (formula, row, col, expected) => {
  expect(r1c1ToA1(formula, row, col)).toBe(expected);
});

test.each([
  ["=B3", 0, 0, "=R[2]C[1]"],
  ["=$A$1", 5, 5, "=R1C1"],
  ["=A1", 0, 0, "=RC"],
  ["=A$1+$B2", 1, 1, "=R1C[-1]+RC2"],
  ["=XFE1+LOG10(A1)+LOG10 (A1)+Q1!A1", 0, 0, "=XFE1+LOG10(RC)+LOG10 (RC)+Q1!RC"],
])("in R1C1 notation, %s at row %d and column %d is %s", (formula, row, col, expected) => {
  expect(a1ToR1c1(formula, row, col)).toBe(expected);
});

test("only formulas are translated, and only whole ones", () => {
  expect(a1ToR1c1(5, 0, 0)).toBe(5);
  expect(a1ToR1c1("A1", 0, 0)).toBe("A1");
  expect(() => a1ToR1c1('="A1', 0, 0)).toThrow("Unclosed formula string or worksheet name.");
  expect(() => a1ToR1c1("=T[[A1]", 0, 0)).toThrow("Unclosed structured formula reference.");
  // The "=" counts too, so this text is one character over the limit.
  expect(() => a1ToR1c1("=" + " ".repeat(100_000), 0, 0)).toThrow("exceeds 100,000 characters.");
});
