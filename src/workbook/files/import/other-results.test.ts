import { expect, test } from "vitest";
import { smallPackage } from "../../testing/small-package";
import { importWorkbook } from "./import-workbook";

const remark =
  "Some formulas gave other results in the program that this workbook comes from, the first in Data!A1.";

test.each([
  ["an old result", "B1*2", "<v>5</v>", "", remark],
  ["a text that is a number there", '"1:30"*24', "<v>1.5</v>", "", remark],
  ["results that the file calls old", "B1*2", "<v>5</v>", '<calcPr fullCalcOnLoad="1"/>', ""],
  ["the clock", "YEAR(TODAY())", "<v>2019</v>", "", ""],
  ["no stored result", "B1", "<v></v>", "", ""],
  ["digits that nobody stores", "B1/3", "<v>333333.366666667</v>", "", ""],
])("%s: the workbook can be edited", (_, formula, result, afterSheets, expected) => {
  const cells = `<c r="A1"><f>${formula}</f>${result}</c><c r="B1"><v>1000000.1</v></c>`;
  const sheets = { Data: `<sheetData><row r="1">${cells}</row></sheetData>` };
  const { editable, reason } = importWorkbook(smallPackage({ sheets, afterSheets }));
  expect([editable, reason]).toEqual([true, expected]);
});
