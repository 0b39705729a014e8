import { expect, test } from "vitest";
import type { WorkbookName } from "../model/workbook-name";
import { frozen } from "../testing/frozen";
import { sampleWorkbook } from "../testing/sample-workbook";
import { validateWorkbook } from "../validate-workbook";
import {
  addWorksheetChart,
  addWorksheetTable,
  refreshPivotSummary,
} from "./worksheets/analysis-objects";
import { setWorksheetDataFeature } from "./worksheets/data-feature";
import { defineWorkbookName, deleteWorkbookName, type NameRequest } from "./names/defined-names";
import { insertPageBreak, setWorksheetPrintSetup } from "./worksheets/print-settings";

const model = frozen(sampleWorkbook());
const [sales, rules, analysis, summary] = [0, 1, 2, 3];

test("every edit gives a valid workbook that shares the other worksheets", () => {
  const edits = [
    setWorksheetDataFeature(model, rules, "autoFilter", null),
    setWorksheetPrintSetup(model, rules, { landscape: true }),
    insertPageBreak(model, rules, "B7", "column"),
    addWorksheetTable(model, summary, "A1:B4", "Totals"),
    addWorksheetChart(model, summary, "A1:B4", "bar", "Totals"),
    refreshPivotSummary(model, summary),
  ];
  for (const edited of edits) {
    validateWorkbook(edited);
    expect(edited.sheets[sales]).toBe(model.sheets[sales]);
  }
});

test("rules are set, removed and checked", () => {
  const filter = { ref: "A1:B9", columns: [] };
  const set = setWorksheetDataFeature(model, sales, "autoFilter", filter);
  expect(set.sheets[sales]!.autoFilter).toEqual(filter);
  const removed = setWorksheetDataFeature(set, sales, "autoFilter", null);
  expect(removed).toEqual(model);
  expect(removed.sheets[sales]).not.toHaveProperty("autoFilter");
  expect(() =>
    setWorksheetDataFeature(model, sales, "autoFilter", { ref: "A1", columns: [] }),
  ).toThrow("Select a heading row");
  expect(() => setWorksheetDataFeature(model, 9, "autoFilter", null)).toThrow(
    "Choose a worksheet data feature.",
  );
});

test("a page break ends the fitting to pages", () => {
  const broken = insertPageBreak(model, analysis, "B7", "row");
  expect(broken.sheets[analysis]!.printSetup).toMatchObject({
    rowBreaks: [7],
    scaling: { mode: "percent", percent: 100 },
  });
  expect(() => insertPageBreak(model, analysis, "B1", "row")).toThrow(
    "Choose a row or column after the first one.",
  );
});

const defined = (request: Partial<NameRequest>) => {
  const complete = { name: "Fresh", sheet: "Sales", ref: "a1:$b$2", ...request };
  return defineWorkbookName(model, complete).namedRanges!;
};

test.each<[string, Partial<NameRequest>, Partial<WorkbookName>]>([
  ["a range", {}, { name: "Fresh", sheet: "Sales", ref: "A1:B2" }],
  [
    "a formula typed in C5",
    { ref: "=Sales!C6*2", origin: "C5" },
    { name: "Fresh", sheet: "Sales", formula: "=Sales!A2*2" },
  ],
  [
    "a formula over a worksheet's own name",
    { ref: "=rate+Prices", sheet: "Bob's rules" },
    { name: "Fresh", sheet: "Bob's rules", formula: "='Bob''s rules'!Rate+Prices" },
  ],
])("defines %s", (_, request, expected) => {
  expect(defined(request).at(-1)).toEqual(expected);
});

test("a name that is defined again keeps its place and what was not asked for", () => {
  const [prices] = defined({ name: " PRICES " });
  expect(prices).toMatchObject({ name: "PRICES", comment: model.namedRanges![0]!.comment });
  expect(defined({ name: "Prices", comment: "" })[0]).not.toHaveProperty("comment");
  const local = defined({ name: "rate", scope: "bob's rules", ref: "=1" });
  expect(local).toHaveLength(model.namedRanges!.length);
  expect(local[2]).toMatchObject({ hidden: true, formula: "=1" });
});

test("removes a name from one scope only", () => {
  const left = deleteWorkbookName(model, "RATE").namedRanges!;
  expect(left.filter(({ name }) => name === "Rate")).toEqual([model.namedRanges![2]]);
});

test("new tables take no name that reads as a reference", () => {
  expect(() => addWorksheetTable(model, summary, "A1:B4", "R1C1")).toThrow(
    "Use unique table names, beginning with a letter.",
  );
});

test("a summary is made again from its source, and all beside it stays", () => {
  const below = { A5: { value: "Total" }, B5: { value: 112 } }; // the range that was chosen
  const cells = { ...model.sheets[analysis]!.cells, B2: { value: 100 }, ...below };
  const pivot = model.sheets[summary]!;
  const beside = { AA1: { value: "note" }, C9: { value: 1 } };
  const charts = [{ type: "bar" as const, name: "Totals", ref: "A1:B3" }];
  const old = { ...pivot.cells, ...beside, A99: { value: "a group that is gone" } };
  const sheets = model.sheets
    .with(analysis, { ...model.sheets[analysis]!, cells })
    .with(summary, { ...pivot, cells: old, charts });
  const refreshed = refreshPivotSummary({ ...model, sheets }, summary).sheets[summary]!;
  expect(refreshed).toMatchObject({
    name: "Pivot summary",
    charts,
    cells: { A2: { value: "North" }, B2: { value: 107 }, B4: { value: 112 }, ...beside },
  });
  expect(refreshed.cells).not.toHaveProperty("A99");
  const withoutSource = { ...model, sheets: model.sheets.toSpliced(analysis, 1) };
  expect(() => refreshPivotSummary(withoutSource, summary - 1)).toThrow(
    "The source worksheet was removed. The saved summary is preserved.",
  );
});
