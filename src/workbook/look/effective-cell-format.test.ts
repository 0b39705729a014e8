import { expect, test } from "vitest";
import type { ConditionalFormatRule, VisualThreshold } from "../model/data-rules";
import type { CellValue, WorksheetModel } from "../model/workbook-model";
import { blend, effectiveCellFormat } from "./effective-cell-format";

/** A worksheet with these values down column A, and rules over them. */
function column(
  values: CellValue[],
  ...conditionalFormats: ConditionalFormatRule[]
): WorksheetModel {
  const cells = Object.fromEntries(values.map((value, row) => [`A${row + 1}`, { value }]));
  return { name: "Sheet1", cells, conditionalFormats };
}

const look = (sheet: WorksheetModel, address: string, evaluate?: (formula: string) => unknown) =>
  effectiveCellFormat(sheet, address, sheet.cells[address]?.value ?? "", evaluate);

const bar = (ref: string, thresholds?: VisualThreshold[]): ConditionalFormatRule => ({
  ref,
  kind: "dataBar",
  colors: ["#2265ad"],
  ...(thresholds && { thresholds }),
});

test("of two rules that set the same part, the first wins; other parts combine", () => {
  const rule = (format: object): ConditionalFormatRule => ({
    ref: "A1",
    operator: "greaterThan",
    values: ["1"],
    format,
  });
  const sheet = column([5], rule({ fill: "#111111" }), rule({ fill: "#222222", bold: true }));
  expect(look(sheet, "A1")).toEqual({ fill: "#111111", bold: true });
});

test.each([
  [[10, 20, 30], "A1", { start: 0, end: 100 / 3 }],
  [[10, 20, 30], "A3", { start: 0, end: 100 }],
  [[-10, 0, 10], "A1", { percent: 0, start: 0, end: 50 }],
  [[-10, 0, 10], "A2", { start: 50, end: 50 }],
  [[-10, 0, 10], "A3", { start: 50, end: 100 }],
])("bars over %j grow from zero at %s", (values, address, expected) => {
  const { dataBar } = look(column(values, bar("A1:A3")), address);
  for (const [part, value] of Object.entries(expected))
    expect(dataBar![part as "start"]).toBeCloseTo(value, 10);
});

test("a bar whose limits descend is left out", () => {
  const sheet = column([1, 2], bar("A1:A2", [{ type: "num", value: 50 }, { type: "max" }]));
  expect(look(sheet, "A1")).toEqual({});
});

test("a three-colour scale passes through its middle colour", () => {
  const colors = ["#000000", "#808080", "#ffffff"];
  const sheet = column([1, 2, 3, 4, 5], { ref: "A1:A5", kind: "colorScale", colors });
  expect(["A1", "A3", "A4"].map((address) => look(sheet, address).fill)).toEqual([
    "#000000",
    "#808080",
    "#c0c0c0",
  ]);
  expect(blend("#000000", "#ffffff", 0.5)).toBe("#808080");
});

test.each([
  [32, 0, true],
  [33, 1, true],
  [67, 2, true],
  [67, 1, false], // the level begins above its limit
])("the value %d gets icon %d", (value, level, gte) => {
  const thresholds = [0, 33, 67].map((percent): VisualThreshold => ({
    type: "percent",
    value: percent,
    gte,
  }));
  const sheet = column([0, 100, value], {
    ref: "A1:A3",
    kind: "iconSet",
    iconSet: "3Flags",
    reverse: false,
    showValue: true,
    thresholds,
  });
  expect(look(sheet, "A3").icon?.index).toBe(level);
});

test("texts that look like numbers and empty cells get no bar", () => {
  const sheet = column([1, 2], bar("A1:A4"));
  sheet.cells.A3 = { value: "2", type: "text" };
  expect([look(sheet, "A3"), look(sheet, "A4")]).toEqual([{}, {}]);
});

test("limits over formulas follow the calculation, not the worksheet record", () => {
  const sheet = column([0, 10], bar("A1:A2"));
  sheet.cells.A1 = { formula: "=Other!A1" };
  const barAt = (result: number) =>
    effectiveCellFormat(sheet, "A2", 10, () => result).dataBar!.percent;
  expect([barAt(20), barAt(40)]).toEqual([50, 25]);
});

test("a table is striped below its heading, and its cells keep their own look", () => {
  const sheet: WorksheetModel = {
    name: "Sheet1",
    cells: { B2: { value: "Name", format: { color: "#ff0000" } } },
    tables: [{ name: "People", ref: "B2:C4" }],
  };
  expect(look(sheet, "B2")).toEqual({ bold: true, color: "#ff0000", fill: "#285d9a" });
  expect([look(sheet, "B3").fill, look(sheet, "C4").fill, look(sheet, "D3").fill]).toEqual([
    "#e9f0f9",
    "#ffffff",
    undefined,
  ]);
});

test.each([
  [2, true],
  [0, false],
  ["TRUE", false],
  ["#DIV/0!", false],
])("a rule formula that gives %j matches: %s", (result, matches) => {
  const rule: ConditionalFormatRule = {
    ref: "A1:A2",
    kind: "formula",
    formula: "=A1>B$1",
    format: { bold: true },
  };
  const asked: string[] = [];
  const format = look(column([1, 2], rule), "A2", (formula) => {
    asked.push(formula);
    return result;
  });
  expect(asked).toEqual(["=A2>B$1"]);
  expect(format.bold ?? false).toBe(matches);
});
