import { expect, test } from "vitest";
import { smallWorkbook } from "../../../calculation/testing/small-workbook";
import { enterCellText } from "../cells/cell-input";
import { pasteCells } from "../cells/paste-cells";

const cells = { A1: "Item", B1: "Cost", A2: "Rent", B2: 900, B4: "=SUM(Costs[Cost])" };
const model = smallWorkbook({ Sheet1: cells });
model.sheets[0]!.tables = [{ name: "Costs", ref: "A1:B2" }];

test("a table takes in the lines below it, but no note and no total", () => {
  const entered = (address: string, text: string) =>
    enterCellText(model, 0, address, text).sheets[0]!.tables![0]!.ref;
  expect(entered("B3", "80")).toBe("A1:B3");
  expect(entered("A3", "Total")).toBe("A1:B2");
  expect(entered("B3", "=SUM(B2:B2)")).toBe("A1:B2");
  expect(entered("C3", "80")).toBe("A1:B2");
  const text = "Food\t300\nPower\t80\nGas\t70";
  const pasted = pasteCells(model, 0, "A3", { text, read: () => "" });
  expect(pasted.sheets[0]!.tables![0]!.ref).toBe("A1:B5");
});
