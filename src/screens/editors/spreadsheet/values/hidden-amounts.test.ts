import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../calculation/testing/small-workbook";
import type { AutoFilterColumn } from "../../../../workbook/model/data-rules";
import { hiddenAmountsReason } from "./hidden-amounts";
import { SheetValues } from "./sheet-values";

test.each<[AutoFilterColumn["operator"], string[], string]>([
  ["greaterThan", ["40"], "A3 is text, and this filter leaves it out."],
  ["lessThan", ["100"], "A3 and A4 are texts, and this filter leaves them out."],
  ["greaterThan", ["1000"], ""],
  ["contains", ["9"], ""],
])("rows that are %s %j", (operator, values, reason) => {
  const model = smallWorkbook({
    Sheet1: { A1: "Amount", A2: 900, A3: "$80.00", A4: "12%", A5: "x" },
  });
  const autoFilter = { ref: "A1:A5", columns: [{ column: 0, operator, values }] };
  const filtered = { ...model, sheets: [{ ...model.sheets[0]!, autoFilter }] };
  expect(hiddenAmountsReason(new SheetValues(filtered, 0, { editable: true }))).toBe(reason);
});
