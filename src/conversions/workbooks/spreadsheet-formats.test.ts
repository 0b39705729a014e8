import { expect, test } from "vitest";
import { contentTypesPart } from "../../core/office/content-types";
import { smallWorkbook } from "../../calculation/testing/small-workbook";
import { normalizeStrictOffice } from "../../core/office/strict/strict-office";
import { officeTemplateKind } from "../../core/office/template-kind";
import { validateOfficeArchive } from "../../core/office/zip/read-archive";
import { readWorkbook } from "../../workbook/files/own/read-workbook";
import { smallPackage } from "../../workbook/testing/small-package";
import { sampleWorkbook } from "../../workbook/testing/sample-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { formatCellValue } from "../../workbook/formats/format-cell-value";
import type { CellValue, WorkbookModel } from "../../workbook/model/workbook-model";
import { readSpreadsheetFormat, writeSpreadsheetFormat } from "./spreadsheet-formats";
import { workbookLines } from "./testing/workbook-lines";

test.each(["ods", "xml"])("a workbook survives the way through %s", (format) => {
  const model = smallWorkbook(
    {
      Data: {
        ...{ A1: 1 / 3, A2: true, A3: { value: "#N/A", type: "error" }, A4: "007", A5: "" },
        ...{ A6: "  two  blanks ", A7: "tab\t, line\n & <mark>\r", B1: "=(A1+1)*3", B2: '=""' },
        ...{ B3: "=A3", B4: "=1>2", B5: '=TEXTJOIN("-",TRUE,A4,Rate)', B6: "=SUM(Orders[Net])" },
        ...{ B7: '="see B2"&1' },
      },
      "Bob's": { A1: "Net", A2: 5, B1: "='2024'!$A$1+Own", B2: "=Above" },
      2024: { A1: 43_889, A2: 1.5 },
    },
    {
      date1904: true,
      namedRanges: [
        { name: "Rate", sheet: "Data", ref: "A1" },
        { name: "Own", sheet: "Bob's", ref: "A2", scope: "Bob's" },
        { name: "Above", sheet: "Bob's", formula: "='Bob''s'!A1048576*2" },
      ],
    },
  );
  const [year, data, other] = model.sheets;
  data!.merges = ["A8:C8"];
  other!.tables = [{ name: "Orders", ref: "A1:A2" }];
  year!.cells.A1!.format = { numberFormat: "custom", formatCode: "[$-409]d-mmm-yy;@" };
  other!.cells.B1!.format = year!.cells.A1!.format; // OpenDocument shows a date there anyway
  year!.cells.A2!.format = { numberFormat: "custom", formatCode: '[h]:mm;[Red]-0.0" h"' };
  const file = writeSpreadsheetFormat(model, format);
  const copy = readSpreadsheetFormat(file, format).model as WorkbookModel;
  expect(shownValues(copy)).toEqual(shownValues(model));
  expect(copy.sheets[1]!.merges).toEqual(["A8:C8"]);
});

/** Formulas are calculated anew. */
function shownValues(model: WorkbookModel): string[] {
  const engine = createWorksheetEngine(model, model.sheets[0]!.name);
  const options = { date1904: model.date1904 };
  return model.sheets.flatMap(({ name, cells }) =>
    Object.entries(cells)
      .map(([address, { value, formula, format }]) => {
        const result = formula ? engine.forSheet(name).evaluate(formula, address) : value!;
        const shown = formatCellValue(result as CellValue, format, options);
        return `${name}!${address} ${JSON.stringify(result)} ${shown}`;
      })
      .sort(),
  );
}

test("a Strict template opens again with the exact workbook", () => {
  const template = writeSpreadsheetFormat(sampleWorkbook(), "strictxltx", { sheetIndex: 99 });
  const types = validateOfficeArchive(template).get(contentTypesPart);
  expect(Buffer.from(types!).toString()).toContain("spreadsheetml.template.main+xml");
  const { bytes, strict } = normalizeStrictOffice(template, "workbook");
  expect(strict).toBe(true);
  expect(readWorkbook(officeTemplateKind(bytes, "workbook", false).bytes).model).toEqual(
    sampleWorkbook(),
  );
});

test("an XLSX report under the name .xls is converted, with the totals that nobody has calculated", () => {
  const row =
    '<c r="A1"><v>2</v></c><c r="B1"><f>A1*2</f></c><c r="C1"><f>B1</f><v>0</v></c><c r="D1" s="0"/>';
  const sheet = `<sheetData><row r="1">${row}</row></sheetData><sheetProtection sheet="1"/>`;
  const { model, editable, reason } = readSpreadsheetFormat(
    smallPackage({ sheets: { Data: sheet } }),
    "xls",
  );
  expect(workbookLines(model)).toEqual(["Data!A1 2", "Data!B1 =A1*2", "Data!C1 =B1"]);
  expect(editable).toBe(true);
  expect(reason).toContain("Converted XLS copy.");
});

test("formulas that were filled down go on reading the worksheet Q1 in such a report", () => {
  const shared = (row: number, markup: string) =>
    `<row r="${row}"><c r="A${row}"><f t="shared" si="0"${markup}<v>${row}</v></c></row>`;
  const rows = shared(1, ` ref="A1:A2">&#39;Q1&#39;!A1&amp;"Q1"</f>`) + shared(2, "/>");
  const sheets = { Total: `<sheetData>${rows}</sheetData>`, Q1: "<sheetData/>" };
  const { model } = readSpreadsheetFormat(smallPackage({ sheets }), "xls");
  expect(model.sheets[0]!.cells.A2!.formula).toBe(`='Q1'!A2&"Q1"`);
});

test("refuses a format that nobody knows", () => {
  expect(() => writeSpreadsheetFormat(sampleWorkbook(), "wk1")).toThrow(
    "Choose a supported spreadsheet export format.",
  );
});

const repeated = (formula: string) =>
  smallWorkbook({
    Data: Object.fromEntries(Array.from({ length: 300 }, (_, row) => [`A${row + 1}`, formula])),
  });

test.each(["ods", "xlsb"])("a workbook of long results opens again from %s", (format) => {
  const model = repeated('=REPT("x",32000)');
  const copy = readSpreadsheetFormat(writeSpreadsheetFormat(model, format), format).model;
  expect(workbookLines(copy as WorkbookModel)).toEqual(workbookLines(model));
});

test("an OpenDocument workbook that could not be opened again isn't written", () => {
  expect(() => writeSpreadsheetFormat(repeated('=REPT("&",32000)'), "ods")).toThrow(
    "This workbook is too large for this format. Nothing was written.",
  );
});
