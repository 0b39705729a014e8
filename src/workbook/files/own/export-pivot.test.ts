import { expect, test } from "vitest";
import { workbookStatePart } from "../../../core/office/state-part";
import { partText } from "../../../core/office/testing/package-of";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import type { PivotSource } from "../../model/analysis";
import type { CellValue, WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { exportExcelPivot } from "./export-pivot";

type Row = (CellValue | undefined)[];

function summaryOf(rows: Row[], source: Partial<PivotSource> = {}): WorkbookModel {
  const cells: Record<string, WorksheetCell> = {};
  rows.forEach((row, at) =>
    row.forEach((value, column) => {
      if (value !== undefined)
        cells[`${"ABC"[column]}${at + 1}`] = {
          value,
          type: typeof value === "string" ? "text" : "number",
        };
    }),
  );
  const ref = `A1:${"ABC"[rows[0]!.length - 1]}${rows.length}`;
  const pivotSource = {
    ...{ sheet: "Sales", ref, rowField: 0, valueField: 1, aggregate: "sum" as const },
    ...source,
  };
  return {
    kind: "workbook",
    sheets: [
      { name: "Sales", cells },
      { name: "Pivot summary", cells: {}, pivotSource },
    ],
  };
}

const sales: Row[] = [
  ["Tax", "Region", "Amount"],
  [1, "South", 4],
  [2, "North & <East>", 10],
  [3, "South", 6.5],
];

test("groups are numbered as they first appear and listed in their order", () => {
  const source = { rowField: 1, valueField: 2 };
  const files = validateOfficeArchive(exportExcelPivot(summaryOf(sales, source), 1));
  expect(files.has(workbookStatePart)).toBe(false);
  const part = (name: string) => partText(files, `xl/${name}`);
  expect(part("pivotCache/pivotCacheRecords1.xml")).toContain(
    `<r><x v="0"/><n v="4"/></r><r><x v="1"/><n v="10"/></r><r><x v="0"/><n v="6.5"/></r>`,
  );
  const cache = part("pivotCache/pivotCacheDefinition1.xml");
  expect(cache).toContain(`<s v="South"/><s v="North &amp; &lt;East&gt;"/>`);
  expect(cache).toContain(`containsInteger="0" minValue="4" maxValue="10"`);
  const table = part("pivotTables/pivotTable1.xml");
  expect(table).toContain(`<location ref="A1:B4"`);
  expect(table).toContain(`<item x="1"/><item x="0"/><item t="default"/>`);
  expect(part("worksheets/sheet2.xml").match(/(?<=<v>|preserve">)[^<]+/g)).toEqual(
    ["Region", "sum of Amount", "North &amp; &lt;East&gt;", "10", "South", "10.5"].concat(
      ...["Grand total", "20.5"],
    ),
  );
});

test("groups of rates have the names that their cells show", () => {
  const model = summaryOf([
    ["Rate", "Amount"],
    [0.19, 5],
    [0.07, 6],
  ]);
  const { cells } = model.sheets[0]!;
  for (const address of ["A2", "A3"])
    cells[address]!.format = { numberFormat: "custom", formatCode: "0%" };
  const files = validateOfficeArchive(exportExcelPivot(model, 1));
  expect(partText(files, "xl/pivotCache/pivotCacheDefinition1.xml")).toContain(
    `<s v="19%"/><s v="7%"/>`,
  );
});

const rowSentence =
  "This PivotTable export needs a text group and a numeric value on every data row.";
const plain: Row[] = [
  ["Region", "Amount"],
  ["North", 1],
];

test.each<[string, Row[], Partial<PivotSource>, string]>([
  ["a missing source", plain, { sheet: "SALES" }, "Choose a summary with an available source"],
  ["another sum", plain, { aggregate: "toString" as "sum" }, "Choose a supported summary calc"],
  ["one column twice", plain, { valueField: 0 }, "Use two distinct text headings"],
  ["no such column", plain, { valueField: 7 }, "Use two distinct text headings"],
  ["equal headings", [["A", "a"], ...plain.slice(1)], {}, "Use two distinct text headings"],
  ["no data", plain.slice(0, 1), {}, rowSentence],
  ["an empty row", [...plain, [undefined, undefined]], {}, rowSentence],
  ["a number as a text", [...plain, ["South", "5"]], {}, rowSentence],
  ["two spellings", [...plain, ["NORTH", 5]], {}, "Use consistent capitalization"],
  [
    "a heading like the caption",
    [
      ["SUM of b", "B"],
      ["x", 1],
    ],
    {},
    "Choose source headings dist",
  ],
])("a summary with %s can't be exported", (_, rows, source, sentence) => {
  expect(() => exportExcelPivot(summaryOf(rows, source), 1)).toThrow(sentence);
});
