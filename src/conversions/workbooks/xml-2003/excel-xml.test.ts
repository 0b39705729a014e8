import { expect, test } from "vitest";
import { smallWorkbook } from "../../../calculation/testing/small-workbook";
import { writeSpreadsheetFormat } from "../spreadsheet-formats";
import { gridLines } from "../testing/workbook-lines";
import { excel, ss } from "./excel-xml";
import { readExcelXml } from "./read-excel-xml";

/** A workbook of another program, which may give its elements a prefix. */
function workbook(inside: string, before = ""): Uint8Array {
  return Buffer.from(
    `<?xml version="1.0"?><?mso-application progid="Excel.Sheet"?>
    <Workbook xmlns="${ss}" xmlns:ss="${ss}">${before}
      <Worksheet ss:Name="Data"><Table>${inside}</Table></Worksheet>
      <Worksheet ss:Name="2024"/></Workbook>`,
  );
}

const number = (value: number, attributes = "") =>
  `<Cell ${attributes}><Data ss:Type="Number">${value}</Data></Cell>`;
const lines = (file: Uint8Array) => gridLines(readExcelXml(file));

test("cells stand behind gaps and merged cells, with the format of their row or column", () => {
  const file = workbook(
    `<Column ss:Index="2" ss:StyleID="percent" ss:Width="52.5" ss:Span="1"/>
    <Row ss:Index="3" ss:Span="1">${number(1, 'ss:MergeAcross="1"')}${number(2)}${number(3, 'ss:Index="6"')}</Row>
    <Row ss:StyleID="child">${number(4)}</Row>
    <Row><Cell/>${number(0.5)}${number(2005, 'ss:StyleID="bold"')}</Row>`,
    `<Styles>
      <Style ss:ID="Default"><NumberFormat/></Style>
      <Style ss:ID="percent"><NumberFormat ss:Format="Percent"/></Style>
      <Style ss:ID="day"><NumberFormat ss:Format="[ENG][$-409]d\\-mmm\\-yy;@"/></Style>
      <Style ss:ID="child" ss:Parent="day"/>
      <Style><NumberFormat ss:Format="Short Date"/></Style><Style ss:ID="bold"/>
    </Styles>`,
  );
  expect(lines(file)).toEqual([
    ...["Data!A3 1", "Data!C3 2 {0.00%}", "Data!F3 3"],
    ...["Data!A5 4 {[$-409]d\\-mmm\\-yy;@}", "Data!B6 0.5 {0.00%}", "Data!C6 2005"],
    ...["Data!B 10 wide", "Data!C 10 wide", "Data!A3:B3 merged", "2024 is empty"],
  ]);
});

test("dates are numbers, also those before 1900", () => {
  const dates = ["2024-02-29T12:00:00.000", "1900-01-01", "1899-12-31T06:00:00.000", "1899-12-29"];
  const rows = dates.map(
    (date) => `<Row><Cell><Data ss:Type="DateTime">${date}</Data></Cell></Row>`,
  );
  const from1904 = `<ExcelWorkbook xmlns="${excel}"><Date1904/></ExcelWorkbook>`;
  const values = (file: Uint8Array) =>
    [...readExcelXml(file).sheets[0]!.cells.values()].map(({ value }) => value);
  expect(values(workbook(rows.join("")))).toEqual([45_351.5, 1, 0.25, -2]);
  expect(values(workbook(rows[0]!, from1904))).toEqual([43_889.5]);
});

test("formulas and names are seen from their own cells, and texts in them stay", () => {
  const formula = (text: string) => `<Row><Cell ss:Formula="${text}"/></Row>`;
  const file = workbook(
    [
      formula("=R[1]C+SUM(R1C2:R[2]C[1])"),
      formula("=&quot;see RC &quot;&amp;'2024'!R1C1"),
      formula("=SUM(C1)+SUM(R2:R3)"), // whole lines
      formula("=RC[-1]"), // beyond the edge
    ].join(""),
    `<Names>
      <NamedRange ss:Name="Area" ss:RefersTo="=Data!R1C1:R2C2"/>
      <NamedRange ss:Name="Left" ss:RefersTo="=Data!RC[-1]" ss:Hidden="1"/>
      <NamedRange ss:Name="Print_Titles" ss:RefersTo="=Data!R1,Data!C1"/>
    </Names>`,
  );
  expect(lines(file)).toEqual([
    "Data!A1 =A2+SUM($B$1:B3)",
    `Data!A2 ="see RC "&'2024'!$A$1`,
    "Data!A3 =SUM($A:$A)+SUM($2:$3)",
    "Data!A4 =#REF!",
    ...["2024 is empty", "Area =Data!$A$1:$B$2", "Left =Data!XFD1 hidden"],
  ]);
});

test("a merged cell leaves room for what it covers", () => {
  const model = smallWorkbook({ Data: { A1: 1, B1: 2, D1: 3, A2: 4, D2: 5 } });
  model.sheets[0]!.merges = ["A1:B1", "A2:C2"];
  expect(lines(writeSpreadsheetFormat(model, "xml"))).toEqual([
    ...["Data!A1 1", "Data!B1 2", "Data!D1 3", "Data!A2 4", "Data!D2 5", "Data!A2:C2 merged"],
  ]);
});

test("a name comment refuses the export", () => {
  const namedRanges = [{ name: "Rate", sheet: "Data", ref: "A1", comment: "per cent" }];
  const model = smallWorkbook({ Data: { A1: 1 } }, { namedRanges });
  expect(() => writeSpreadsheetFormat(model, "xml")).toThrow(
    "This format cannot preserve workbook name comments. Keep an XLSX, XLS or XLSB original.",
  );
});
