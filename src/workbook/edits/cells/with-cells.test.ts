import { expect, test } from "vitest";
import { changeBetween } from "../../../core/bridge/change-between";
import { withChange } from "../../../core/bridge/with-change";
import type { WorksheetCell } from "../../model/workbook-model";
import { largeWorkbook } from "../../testing/sample-workbook";
import { withCells } from "./with-cells";

test("large worksheets keep the order of their cells over many edits, and travel", () => {
  let model = largeWorkbook(1, 2_000);
  const expected = new Map(Object.entries(model.sheets[0]!.cells));
  const edits: [string, WorksheetCell | undefined][] = [
    ["B2", { value: 1 }],
    ["C7", undefined],
    ["Z9", { value: 2 }],
    ["C7", { value: 3 }], // goes behind the others now
    ["B2", {}],
    ["A1", { value: 4 }],
  ];
  for (const [address, cell] of edits) {
    const before = model;
    model = withCells(before, 0, new Map([[address, cell]]));
    if (cell && Object.keys(cell).length > 0) expected.set(address, cell);
    else expected.delete(address);
    expect(Object.entries(model.sheets[0]!.cells)).toEqual([...expected]);
    const arrived = withChange(structuredClone(before), changeBetween(before, model)!);
    expect(JSON.stringify(arrived)).toBe(JSON.stringify(model));
  }
});
