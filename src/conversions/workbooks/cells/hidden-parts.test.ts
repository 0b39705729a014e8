import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { readSpreadsheetFormat } from "../spreadsheet-formats";

const fixture = (name: string) => readFileSync(`tests/fixtures/workbooks/${name}`);
const spreadsheet =
  'xmlns="urn:schemas-microsoft-com:office:spreadsheet" xmlns:ss="urn:schemas-microsoft-com:office:spreadsheet"';
const cell = '<Cell><Data ss:Type="Number">1</Data></Cell>';

test.each([
  ["xls", fixture("hidden-parts.xls"), "Hidden rows, columns and worksheets are shown."],
  ["ods", fixture("hidden-parts.ods"), "Hidden rows, columns and worksheets are shown."],
  [
    "xml",
    `<Workbook ${spreadsheet}><Worksheet ss:Name="A"><Table><Row ss:Hidden="1">${cell}</Row></Table>
      <WorksheetOptions xmlns="urn:schemas-microsoft-com:office:excel"><Visible>SheetHidden</Visible></WorksheetOptions>
      </Worksheet></Workbook>`,
    "Hidden rows and worksheets are shown.",
  ],
  [
    "html",
    "<table><col><col style='display:none'><tr><td>1<td>2</table>",
    "Hidden columns are shown.",
  ],
  ["slk", "ID;P\nF;W2 2 0\nC;Y1;X1;K1\nC;X2;K2\nE\n", "Hidden columns are shown."],
])("a copy of an %s file says what was hidden in it", (format, file, sentence) => {
  expect(readSpreadsheetFormat(Buffer.from(file), format).reason).toContain(` ${sentence} `);
});

test("nothing is said of hidden lines without content", () => {
  const page = "<table><col><col style='display:none'><tr><td>1</table>";
  expect(readSpreadsheetFormat(Buffer.from(page), "html").reason).not.toContain("Hidden");
});
