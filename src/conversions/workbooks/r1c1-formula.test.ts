import { expect, test } from "vitest";
import { formulaFromR1c1 } from "./r1c1-formula";

test.each([
  ["=RC[-1]*R1C1", "=A2*$A$1"],
  ["=SUM(C1)+SUM(C)+SUM(C[1]:C[2])", "=SUM($A:$A)+SUM($B:$B)+SUM($C:$D)"],
  ["=SUM(R2:R3)&\"C1\"&'C1'!R1C1", "=SUM($2:$3)&\"C1\"&'C1'!$A$1"],
  ["=Rate*CELL(C471)+SUM(C[-2])", "=Rate*CELL($RC:$RC)+SUM(#REF!)"],
  ["=SUM(R[-1]C:R[1]C)", "=SUM(B1:B3)"],
])("%s in B2 is %s", (stored, formula) => {
  expect(formulaFromR1c1(stored, 1, 1)).toBe(formula);
});
