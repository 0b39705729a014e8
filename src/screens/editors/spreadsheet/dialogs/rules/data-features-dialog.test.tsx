// @vitest-environment jsdom
// What the dialogs for filters, entry checks and conditional formats make of a worksheet.

import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type {
  ConditionalFormatRule,
  ValidationRule,
} from "../../../../../workbook/model/data-rules";
import { blankWorkbook, type WorksheetModel } from "../../../../../workbook/model/workbook-model";
import { button, dialog, fill } from "../../../../testing/dialog-controls";
import { SheetValues } from "../../values/sheet-values";
import { DataFeaturesDialog, type DataFeatureMode } from "./data-features-dialog";

const click = (name: string) => act(async () => button(name).click());

/** The dialog over a worksheet that takes every change at once, as the editor does. */
async function showRules(mode: DataFeatureMode, first: Partial<WorksheetModel> = {}) {
  let latest: WorksheetModel = { name: "Sheet1", cells: {}, ...first };
  const root = createRoot(document.createElement("div"));
  const onClose = vi.fn();
  const draw = () =>
    root.render(
      <DataFeaturesDialog
        mode={mode}
        values={new SheetValues({ ...blankWorkbook(), sheets: [latest] }, 0, { editable: true })}
        range="A1:B9"
        onApply={async (feature, change) => {
          const value = change(latest[feature]);
          latest = { ...latest, [feature]: value };
          if (value === null) delete latest[feature];
          draw();
        }}
        onClose={onClose}
      />,
    );
  await act(async () => draw());
  onTestFinished(() => act(async () => root.unmount()));
  return { onClose, sheet: () => latest };
}

const listBase = { ref: "A1:B9", type: "list", allowBlank: true, message: "" };

test.each<[Record<string, string | boolean>, object]>([
  [{ "Choices, one per line": "Red\n Green \n\n" }, { ...listBase, items: ["Red", "Green"] }],
  [{ "List source mode": "source" }, { ...listBase, formula: "=Choices" }],
  [
    { "Allowed values": "custom", "Allow empty cells": true },
    { ...listBase, type: "custom", formula: "=A1>0", allowBlank: false },
  ],
  [
    {
      "Allowed values": "whole",
      "Comparison value": "1",
      Maximum: "5",
      "Rule cell range": "c1:c9",
    },
    { ...listBase, ref: "C1:C9", type: "whole", operator: "between", values: ["1", "5"] },
  ],
  [
    {
      "Allowed values": "textLength",
      Maximum: "5",
      Condition: "lessThan",
      "Comparison value": "9",
    },
    { ...listBase, type: "textLength", operator: "lessThan", values: ["9"] },
  ],
])("a validation of %j", async (fields, rule) => {
  const before = { ...listBase, ref: "F1", items: ["x"] } as ValidationRule;
  const { sheet, onClose } = await showRules("validation", { validations: [before] });
  await fill(fields);
  await click("Add rule");
  expect(sheet().validations).toEqual([before, rule]);
  expect(onClose).toHaveBeenCalledOnce();
});

const ref = "A1:B9";
const low = "#fff2cc";
const format = { fill: low, color: "#17233b", bold: false };

test.each<[Record<string, string | boolean>, object]>([
  [{ Condition: "notBlank" }, { ref, operator: "notBlank", values: [], format }],
  [
    { "Rule type": "formula", Bold: true },
    { ref, kind: "formula", formula: "=A1>0", format: { ...format, bold: true } },
  ],
  [
    { "Rule type": "dataBar" },
    { ref, kind: "dataBar", colors: [low], thresholds: [{ type: "min" }, { type: "max" }] },
  ],
  [
    { "Rule type": "colorScale", "Minimum threshold type": "num", "Minimum threshold value": "-3" },
    {
      ref,
      kind: "colorScale",
      colors: [low, "#63be7b"],
      thresholds: [{ type: "num", value: -3 }, { type: "max" }],
    },
  ],
  [
    { "Rule type": "colorScale3" },
    {
      ref,
      kind: "colorScale",
      colors: [low, "#ffeb84", "#63be7b"],
      thresholds: [{ type: "min" }, { type: "percentile", value: 50 }, { type: "max" }],
    },
  ],
  [
    {
      "Rule type": "iconSet",
      "Icon style": "4Rating",
      "Reverse icon order": true,
      "Icon 2 comparison": "gt",
      "Icon 4 threshold": "90",
      "Icon 4 threshold type": "num",
    },
    {
      ref,
      kind: "iconSet",
      iconSet: "4Rating",
      reverse: true,
      showValue: true,
      thresholds: [
        { type: "percent", value: 0 },
        { type: "percent", value: 25, gte: false },
        { type: "percent", value: 50 },
        { type: "num", value: 90 },
      ],
    },
  ],
])("a conditional format of %j", async (fields, rule) => {
  const { sheet } = await showRules("conditional");
  await fill(fields);
  await click("Add rule");
  expect(sheet().conditionalFormats).toEqual([rule]);
});

test.each<[DataFeatureMode, Record<string, string>]>([
  ["conditional", { "Rule type": "formula" }],
  ["validation", { "Allowed values": "custom" }],
])("a formula that can't be read becomes no rule (%s)", async (mode, fields) => {
  const { sheet, onClose } = await showRules(mode);
  await fill({ ...fields, "Rule formula": "=IF(A1;1;0)" });
  await click("Add rule");
  expect(dialog()!.textContent).toContain("Separate the parts with commas instead of semicolons.");
  expect(sheet()).toEqual({ name: "Sheet1", cells: {} });
  expect(onClose).not.toHaveBeenCalled();
});

test("two quick removals both hold, and the dialog stays open", async () => {
  const rules = ["1", "2", "3"].map((value): ConditionalFormatRule => ({
    ref,
    operator: "equal",
    values: [value],
    format,
  }));
  const { sheet, onClose } = await showRules("conditional", { conditionalFormats: rules });
  const [first, second] = dialog()!.querySelectorAll<HTMLElement>(".removable-list button");
  // Both before anything is drawn again.
  await act(async () => {
    first!.click();
    second!.click();
  });
  expect(sheet().conditionalFormats).toEqual([rules[2]]);
  expect(dialog()!.querySelector(".removable-list")!.textContent).toContain("A1:B9: Equals 3");
  expect(onClose).not.toHaveBeenCalled();
});

test("a filter keeps its other columns while the range stays", async () => {
  const own = { ref: "B1:C9", columns: [{ column: 1, operator: "notBlank" as const, values: [] }] };
  const { sheet, onClose } = await showRules("filter", {
    autoFilter: own,
    cells: { B1: { formula: '="Ci"&"ty"' }, C1: { value: 0 } },
  });
  const columns = dialog()!.querySelectorAll("select")[0]!;
  expect([...columns.options].map(({ text }) => text)).toEqual(["B — City", "C — Column C"]);
  await fill({ "Filter column": "2", Condition: "contains", "Comparison value": "x" });
  await click("Apply filter");
  const added = { column: 2, operator: "contains", values: ["x"] };
  expect(sheet().autoFilter).toEqual({ ref: "B1:C9", columns: [...own.columns, added] });

  await fill({ "Rule cell range": "e1:f9" });
  await click("Apply filter");
  expect(sheet().autoFilter).toEqual({ ref: "E1:F9", columns: [{ ...added, column: 4 }] });

  await click("Clear all filters");
  expect(sheet()).not.toHaveProperty("autoFilter");
  expect(onClose).toHaveBeenCalledTimes(3);
});

const dates = {
  A1: { value: "Due" },
  A2: { value: 46082, type: "number" as const, format: { numberFormat: "date" as const } },
  A3: { value: "5/1/2026", type: "text" as const }, // typed behind an apostrophe
};

test.each([
  ["greaterThan", "2026-03-01", "46082", "Greater than 3/1/26"],
  ["equal", "3/1/2026", "46082", "Equals 3/1/26"],
  ["equal", "5/1/2026", "5/1/2026", "Equals 5/1/2026"],
  ["contains", "3/1", "3/1", "Contains text 3/1"],
])("a limit %s %s is kept as %s and listed as %s", async (Condition, typed, kept, listed) => {
  const { sheet } = await showRules("filter", { cells: dates });
  await fill({ "Rule cell range": "A1:A9", Condition, "Comparison value": typed });
  await click("Apply filter");
  expect(sheet().autoFilter!.columns[0]!.values).toEqual([kept]);
  expect(dialog()!.querySelector(".removable-list")!.textContent).toContain(listed);
});
