import { expect, test } from "vitest";
import type { WorksheetModel } from "../../workbook/model/workbook-model";
import { writeOoxmlFormula } from "./ooxml-formula";

test.each([
  ["=ifs(A1>0,1)", "_xlfn.IFS(A1>0,1)"],
  ["=_XLFN.concat (A1,B1)", "_xlfn.CONCAT (A1,B1)"],
  ["=_xlfn.FOO(1)+sum(A1)", "_xlfn.FOO(1)+sum(A1)"],
  ["=IFS!A1+IFS+IFS.x(1)", "IFS!A1+IFS+IFS.x(1)"],
  [`="IFS("&'IFS('!A1&T[IFS(x)]`, `"IFS("&'IFS('!A1&T[IFS(x)]`],
])("%s is written as %s", (formula, text) => {
  expect(writeOoxmlFormula(formula)).toBe(text);
});

const sheet: WorksheetModel = {
  name: "Data",
  cells: { B2: { value: "Jan" }, C2: { value: "Bob's" } },
  tables: [{ name: "Sales", ref: "B2:C5" }],
};

test.each([
  ["=[@Jan]*2", "Sales[[#This Row],[Jan]]*2", "'Data'!$B3*2"],
  ["=Sales[@bob's]", "Sales[[#This Row],[Bob''s]]", "'Data'!$C3"],
  ["=sum([Bob''s])", "sum(Sales[Bob''s])", "sum('Data'!$C$3:$C$5)"],
  ["=Sales[[#All],[Jan]]", "Sales[[#All],[Jan]]", "'Data'!$B$2:$B$5"],
  ["=Sales[[#Headers],[Jan]]", "Sales[[#Headers],[Jan]]", "'Data'!$B$2"],
  ["=SUM(sales[[Jan]:[Bob's]])", "SUM(Sales[[Jan]:[Bob''s]])", "SUM('Data'!$B$3:$C$5)"],
  ["=Nosuch[@Jan]", "Nosuch[@Jan]", "#REF!"],
])("%s is written as %s in a cell and as %s in a rule", (formula, inCell, inRule) => {
  const place = { sheets: [sheet], sheet: "Data", cell: "B3" };
  expect(writeOoxmlFormula(formula, place)).toBe(inCell);
  expect(writeOoxmlFormula(formula, { ...place, isRule: true })).toBe(inRule);
});
