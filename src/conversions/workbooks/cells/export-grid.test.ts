import { expect, test } from "vitest";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { gridLines } from "../testing/workbook-lines";
import { exportGrid } from "./export-grid";
import { assertLegacyXmlFormulaNames } from "./legacy-xml-names";

function workbook(cells: Record<string, WorksheetCell>): WorkbookModel {
  return { kind: "workbook", sheets: [{ name: "Data", cells, merges: ["A1:B1"] }] };
}

test("cells are written with what they are, formulas with what they give now", () => {
  const model = workbook({
    A1: { value: "12" },
    B1: { value: "12", type: "text" },
    C1: { value: "true", type: "boolean" },
    D1: { value: "", type: "number", format: { numberFormat: "percent" } },
    A2: { value: 1, formula: "=A1*2" },
    B2: { formula: "=1/0" },
    C2: { formula: "=C2" },
    D2: { formula: '=""' },
    E2: { value: "#N/A", type: "error" },
  });
  const values = [
    "Data!A1 12",
    'Data!B1 "12"',
    "Data!C1 TRUE",
    "Data!D1 {0.00%}",
    "Data!A2 24 =A1*2",
    "Data!B2 #DIV/0! =1/0",
    'Data!C2 "#CIRCULAR!" =C2',
    'Data!D2 "" =""',
    "Data!E2 #N/A",
    "Data!A1:B1 merged",
  ];
  expect(gridLines(exportGrid(model, "xlsb"))).toEqual(values);
  expect(gridLines(exportGrid(model, "dif"))).toEqual(
    values.map((line) => line.replace(/ =.*/, "")),
  );
  expect(gridLines(exportGrid(model, "ods"))).toEqual(
    values.map((line) =>
      line.replace("#DIV/0! =1/0", '"#DIV/0!" =1/0').replace("E2 #N/A", 'E2 "#N/A" =#N/A'),
    ),
  );
});

test.each([
  ["xls", { IW1: { value: 1 } }, "XLS supports at most 65,536 rows and 256 columns."],
  ["xls", { A65537: { value: 1 } }, "XLS supports at most 65,536 rows and 256 columns."],
  ["xls", { B2: { value: "x".repeat(32_768) } }, "Data!B2 has more than 32,767 characters"],
  ["ods", { A100001: { value: 1 } }, "Export up to 100,000 cells per sheet."],
  ["xml", { A1: { value: "yes", type: "boolean" as const } }, "Invalid Boolean cell."],
  [
    "xml",
    { A1: { value: "#CALC!", type: "error" as const } },
    "This format cannot preserve the #CALC!",
  ],
])("%s has no room for %j", (format, cells, sentence) => {
  expect(() => exportGrid(workbook(cells), format)).toThrow(sentence);
});

test("names that read as references are refused, and texts are none", () => {
  expect(() => assertLegacyXmlFormulaNames("=SUM(1,-(C1.total%))")).toThrow("such as C1.foo");
  expect(() => assertLegacyXmlFormulaNames('="C1.5"&C1')).not.toThrow();
});
