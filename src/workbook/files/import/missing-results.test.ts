import { expect, test } from "vitest";
import { smallPackage } from "../../testing/small-package";
import { importWorkbook } from "./import-workbook";

const old = '<calcPr fullCalcOnLoad="1"/>';

test.each([
  ["no result", "", "", ""],
  ["none that the file calls old", "<v></v>", old, undefined],
  ["the 0 of a program that doesn't calculate", "<v>0</v>", old, undefined],
  ["a result", "<v>4</v>", old, "4"],
  ["a 0 that was calculated", "<v>0</v>", "", "0"],
  ["a 0 beside another result", '<v>0</v></c><c r="B1"><f>A2+4</f><v>4</v>', old, "0"],
])("a read-only workbook keeps what is stored: %s", (_, result, calcPr, expected) => {
  const row = `<row r="1" hidden="1"><c r="A1"><f>A2*2</f>${result}</c></row>`;
  const sheets = { Data: `<sheetData>${row}</sheetData>` };
  const { model, editable } = importWorkbook(smallPackage({ sheets, afterSheets: calcPr }));
  expect([editable, model.sheets[0]!.cells.A1!.value]).toEqual([false, expected]);
});

test("a cell that shares the formula of another one isn't blank", () => {
  const cells = ['ref="A1:B1">A2*2</f>', "/>"].map(
    (end, at) => `<c r="${"AB"[at]}1"><f t="shared" si="0" ${end}<v>0</v></c>`,
  );
  const sheets = { Data: `<sheetData><row r="1">${cells.join("")}</row></sheetData>` };
  const { model } = importWorkbook(smallPackage({ sheets, afterSheets: old }));
  expect(model.sheets[0]!.cells).toEqual({
    A1: { formula: "=A2*2" },
    B1: { value: "0", type: "number" },
  });
});

test("an error without its name is no result", () => {
  const row = '<c r="A1" t="e"><f>A2*2</f></c><c r="B1" t="str"><f>A2&amp;"!"</f></c>';
  const sheets = { Data: `<sheetData><row r="1">${row}</row></sheetData>` };
  const { model, editable } = importWorkbook(smallPackage({ sheets }));
  expect(editable).toBe(true);
  expect(model.sheets[0]!.cells.A1).toEqual({ formula: "=A2*2" });
});
