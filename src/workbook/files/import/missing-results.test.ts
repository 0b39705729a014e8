import { expect, test } from "vitest";
import { smallPackage } from "../../testing/small-package";
import { importWorkbook } from "./import-workbook";

const old = '<calcPr fullCalcOnLoad="1"/>';
const whole = "SUM(2:3)"; // can't be calculated here

/** What a read-only workbook shows for the formula in A1. A2 holds 3. */
function shown(formula: string, result: string, { calcPr = "", others = "" } = {}) {
  const a1 = `<c r="A1"><f>${formula}</f>${result}</c>`;
  const row = `<row r="1" hidden="1">${a1}${others}</row><row r="2"><c r="A2"><v>3</v></c></row>`;
  const sheets = { Data: `<sheetData>${row}</sheetData>` };
  const { model, editable } = importWorkbook(smallPackage({ sheets, afterSheets: calcPr }));
  expect(editable).toBe(false);
  return model.sheets[0]!.cells.A1!.value;
}

const unknown = (result: number) => `<c r="B1"><f>HEX2DEC(A2)</f><v>${result}</v></c>`;

test.each<[string, string, string, { calcPr?: string; others?: string }, unknown]>([
  ["no result", "A2*2", "", {}, 6],
  ["an empty one", "A2*2", "<v></v>", {}, 6],
  ["0 beside every formula", "A2*2", "<v>0</v>", { others: unknown(0) }, 6],
  ["a result that the file calls old", "A2*2", "<v>4</v>", { calcPr: old }, 6],
  ["an error that nobody has calculated", "1/0", "<v>0</v>", { calcPr: old }, "#DIV/0!"],
  ["an invented 0", whole, "<v>0</v>", { calcPr: old }, undefined],
  ["a result that can't be found here", whole, "<v>3</v>", { calcPr: old }, "3"],
  ["one of an unknown function", "HEX2DEC(A2)", "<v>3</v>", { calcPr: old }, "3"],
  ["what stands on an unknown function", "IFERROR(B1,0)", "<v>9</v>", { others: unknown(9) }, "9"],
  ["the same of old results", "IFERROR(B1,0)", "<v>4</v>", { calcPr: old, others: unknown(9) }, 9],
  [
    "what stands on nothing",
    "COUNT(B1)",
    "<v>0</v>",
    { calcPr: old, others: unknown(0) },
    undefined,
  ],
  ["an unknown function within", "IFERROR(HEX2DEC(A2),0)", "<v>3</v>", { calcPr: old }, "3"],
  ["a number that leads back to itself", "A1*0.5+2", "<v>4</v>", { calcPr: old }, 4],
  ["a result of a program that calculates", "A2*2", "<v>4</v>", {}, "4"],
])("%s", (_, formula, result, file, expected) => {
  expect(shown(formula, result, file)).toBe(expected);
});

test.each([
  ["old ones", "<v>0</v>", old],
  ["0", "<v>0</v>", ""],
  ["none", "", ""],
])("cells that share a formula are calculated like others, with %s stored", (_, result, calcPr) => {
  const first = `<c r="A1"><f t="shared" si="0" ref="A1:B1">A2*2</f>${result}</c>`;
  const second = `<c r="B1"><f t="shared" si="0"/>${result}</c>`;
  const rows = `<row r="1">${first}${second}</row><row r="2"><c r="A2"><v>3</v></c><c r="B2"><v>4</v></c></row>`;
  const sheets = { Data: `<sheetData>${rows}</sheetData>` };
  const { cells } = importWorkbook(smallPackage({ sheets, afterSheets: calcPr })).model.sheets[0]!;
  expect([cells.A1!.value, cells.B1!.value]).toEqual([6, 8]);
});

test.each([
  ["0", '<c r="B1"><v>0</v></c>'],
  ["nothing", ""],
])("an array formula that can't be calculated here is no 0 where %s is stored", (_, second) => {
  const array = `<c r="A1"><f t="array" ref="A1:B1">A2:B2*2</f><v>0</v></c>${second}`;
  const total = '<c r="C1"><f>SUM(B1:B2)</f><v>0</v></c>';
  const values = '<c r="A2"><v>3</v></c><c r="B2"><v>4</v></c>';
  const sheets = {
    Data: `<sheetData><row r="1">${array}${total}</row><row r="2">${values}</row></sheetData>`,
  };
  const { cells } = importWorkbook(smallPackage({ sheets, afterSheets: old })).model.sheets[0]!;
  expect([cells.A1!.value, cells.B1!.value, cells.C1!.value]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test("an error without its name is no result", () => {
  const row = '<c r="A1" t="e"><f>A2*2</f></c><c r="B1" t="str"><f>A2&amp;"!"</f></c>';
  const sheets = { Data: `<sheetData><row r="1">${row}</row></sheetData>` };
  const { model, editable } = importWorkbook(smallPackage({ sheets }));
  expect(editable).toBe(true);
  expect(model.sheets[0]!.cells.A1).toEqual({ formula: "=A2*2" });
});

test("totals of a table are calculated without the row that holds them", () => {
  const total = '<c r="A4"><f>SUBTOTAL(109,Sales[Amount])</f><v>0</v></c>';
  const rows =
    '<row r="1"><c r="A1" t="inlineStr"><is><t>Amount</t></is></c></row>' +
    '<row r="2"><c r="A2"><v>3</v></c></row><row r="3"><c r="A3"><v>4</v></c></row>' +
    `<row r="4">${total}</row>`;
  const office = "http://schemas.openxmlformats.org";
  const type = `${office}/officeDocument/2006/relationships/table`;
  const parts = {
    "xl/tables/table1.xml":
      `<table xmlns="${office}/spreadsheetml/2006/main" id="1" displayName="Sales" ref="A1:A4"` +
      ' totalsRowCount="1"/>',
    "xl/worksheets/_rels/sheet1.xml.rels":
      `<Relationships xmlns="${office}/package/2006/relationships">` +
      `<Relationship Id="r1" Type="${type}" Target="../tables/table1.xml"/></Relationships>`,
  };
  const sheets = { Data: `<sheetData>${rows}</sheetData>` };
  const { model, editable } = importWorkbook(smallPackage({ sheets, parts, afterSheets: old }));
  expect(editable).toBe(false);
  expect(model.sheets[0]!.cells.A4!.value).toBe(7);
});
