// @vitest-environment jsdom
// What each dialog sends for what was entered, and what it shows.

import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ConditionalFormatRule, ValidationRule } from "../../../../workbook/model/data-rules";
import { blankWorkbook, type WorksheetModel } from "../../../../workbook/model/workbook-model";
import { alertText, button, dialog, fieldValue, fill } from "../../../testing/dialog-controls";
import { CellNoteDialog } from "./cell-note-dialog";
import { CellSizeDialog } from "./cell-size-dialog";
import { AutoFillDialog } from "./fill/autofill-dialog";
import { FillSeriesDialog } from "./fill/fill-series-dialog";
import { FormatCellsDialog } from "./format-cells-dialog";
import { InsertFunctionDialog } from "./insert-function-dialog";
import { NameManagerDialog } from "./name-manager-dialog";
import { DataFeaturesDialog, type DataFeatureMode } from "./rules/data-features-dialog";
import { WorksheetPageSetupDialog } from "./worksheet-page-setup-dialog";

type Sends = (...sent: unknown[]) => Promise<void>;

async function show(draw: (onApply: Sends, onClose: () => void) => ReactNode) {
  const onApply = vi.fn<Sends>(async () => {});
  const onClose = vi.fn();
  const root = createRoot(document.createElement("div"));
  await act(async () => root.render(draw(onApply, onClose)));
  onTestFinished(() => act(async () => root.unmount()));
  return { onApply, onClose };
}

const click = (name: string) => act(async () => button(name).click());

const sheet: WorksheetModel = { name: "Sheet1", cells: {} };

// --- Dialogs that send a record ----------------------------------------------------------

const series =
  (date1904 = false) =>
  (onApply: Sends, onClose: () => void) => (
    <FillSeriesDialog range="A1:B9" {...{ date1904, onApply, onClose }} />
  );
const seriesRequest = {
  orientation: "columns",
  type: "linear",
  unit: "day",
  trend: false,
  step: 1,
  copyFormat: true,
};
const size = (axis: "row" | "column", range: string, more: Partial<WorksheetModel> = {}) =>
  function draw(onApply: Sends, onClose: () => void) {
    return <CellSizeDialog sheet={{ ...sheet, ...more }} {...{ axis, range, onApply, onClose }} />;
  };
const numberFormat = (onApply: Sends, onClose: () => void) => (
  <FormatCellsDialog
    cell={{ format: { numberFormat: "percent" }, value: "", type: undefined }}
    {...{ date1904: false, onApply, onClose }}
  />
);
const pageSetup = (onApply: Sends, onClose: () => void) => (
  <WorksheetPageSetupDialog range="B2:D9" {...{ sheet, onApply, onClose }} />
);
const insertFunction = (onInsert: Sends, onClose: () => void) => (
  <InsertFunctionDialog address="B2" engine={{ evaluate: () => 1 }} {...{ onInsert, onClose }} />
);

test.each<[string, Parameters<typeof show>[0], Record<string, string | boolean>, string, unknown]>([
  [
    "a note as it was typed",
    (onApply, onClose) => (
      <CellNoteDialog address="B2" note={undefined} {...{ onApply, onClose }} />
    ),
    { Note: " Why?\n" },
    "Save note",
    { author: "Tamwick user", text: " Why?\n" },
  ],
  [
    "a series to the end",
    series(),
    { "Series step": "2.5" },
    "Fill series",
    { ...seriesRequest, step: 2.5 },
  ],
  [
    "dates until a day, as its number",
    series(),
    { "Series type": "date", "Series date unit": "month", "Series stop": " 2026-12-31 " },
    "Fill series",
    { ...seriesRequest, type: "date", unit: "month", stop: 46_387 },
  ],
  [
    "the same day where dates count from 1904",
    series(true),
    { "Series type": "date", "Series stop": "2026-12-31" },
    "Fill series",
    { ...seriesRequest, type: "date", stop: 44_925 },
  ],
  [
    "a trend, without what is ignored",
    series(),
    { "Series direction": "rows", "Series step": "", "Series stop": "9", "Fit a trend": true },
    "Fill series",
    { ...seriesRequest, orientation: "rows", trend: true },
  ],
  [
    "ranges in capital letters",
    (onApply, onClose) => <AutoFillDialog range="A1:A2" {...{ onApply, onClose }} />,
    { "AutoFill destination": " a1:a20 ", "AutoFill type": "weekdays" },
    "Fill cells",
    { source: "A1:A2", destination: "A1:A20", type: "weekdays" },
  ],
  [
    "the size of the first row, which no step reaches",
    size("row", "A3:B7", { rowHeights: { 3: 14.43 }, defaultRowHeight: 20 }),
    {},
    "Apply size",
    { axis: "row", value: 14.43, automatic: false },
  ],
  [
    "columns back to their default",
    size("column", "B1"),
    { "Use default column width": true },
    "Apply size",
    { axis: "column", value: 14, automatic: true },
  ],
  [
    "a category without a code",
    numberFormat,
    { "Number format code": "0.0%", "Format category": "date" },
    "Apply format",
    { numberFormat: "date" },
  ],
  [
    "a code that began as that of a category",
    numberFormat,
    { "Format category": "scientific", "Number format code": "0.0E+00" },
    "Apply format",
    { numberFormat: "custom", formatCode: "0.0E+00" },
  ],
  [
    "page breaks in their order, once each",
    pageSetup,
    { "Manual row page breaks": "40; 20 20", "Manual column page breaks": "l, f" },
    "Save page setup",
    expect.objectContaining({ rowBreaks: [20, 40], columnBreaks: ["F", "L"], paper: "Letter" }),
  ],
  [
    "a scale that leaves the fitted pages for later",
    pageSetup,
    { "Pages tall": "3", "Print scaling mode": "percent", "Print scale percent": "85" },
    "Save page setup",
    expect.objectContaining({ scaling: { mode: "percent", percent: 85, wide: 1, tall: 3 } }),
  ],
  [
    "a formula with its =",
    insertFunction,
    { "Available functions": "XLOOKUP" },
    "Insert into B2",
    '=XLOOKUP(D1,A1:A10,B1:B10,"Not found")',
  ],
])("sends %s", async (_, draw, fields, action, sent) => {
  const { onApply, onClose } = await show(draw);
  await fill(fields);
  await click(action);
  expect(alertText()).toBeUndefined();
  expect(onApply.mock.calls).toEqual([[sent]]);
  expect(onClose).toHaveBeenCalledOnce();
});

test.each<[Parameters<typeof show>[0], Record<string, string>, string, string]>([
  [series(), { "Series step": "" }, "Fill series", "Enter a step value."],
  [
    pageSetup,
    { "Rows to repeat at top": "3:25" },
    "Save page setup",
    "Repeat up to 20 consecutive title rows, such as 1:2.",
  ],
  [
    pageSetup,
    { "top print margin": "" },
    "Save page setup",
    "Choose valid paper, margins and header/footer text.",
  ],
  [insertFunction, { Formula: "=SUM()" }, "Insert into B2", "SUM requires at least one argument."],
])("says what is missing, and sends nothing", async (draw, fields, action, sentence) => {
  const { onApply, onClose } = await show(draw);
  await fill(fields);
  await click(action);
  expect(alertText()).toBe(sentence);
  for (const [name, value] of Object.entries(fields)) expect(fieldValue(name)).toBe(value);
  expect([onApply.mock.calls, onClose.mock.calls]).toEqual([[], []]);
});

test("a refusal returns to the dialog, which can be closed while it waits", async () => {
  const { onApply, onClose } = await show(series());
  onApply.mockRejectedValueOnce(new Error("Unmerge the existing cells first."));
  await fill({ "Series step": "7" });
  await click("Fill series");
  expect([alertText(), fieldValue("Series step")]).toEqual([
    "Unmerge the existing cells first.",
    "7",
  ]);

  let finish = () => {};
  onApply.mockReturnValueOnce(new Promise((resolve) => void (finish = resolve)));
  await click("Fill series");
  expect([alertText(), button("Fill series").matches(":disabled")]).toEqual([undefined, true]);
  await click("Close Fill series");
  expect(onClose).toHaveBeenCalledOnce();
  await act(async () => finish());
});

test("a number format shows what the active cell would look like", async () => {
  await show(numberFormat);
  const sample = () => dialog()!.querySelector("output")!.textContent;
  expect(sample()).toBe("123456.70%");
  await fill({ "Number format code": "" });
  expect(sample()).toBe("Use an Excel number format code of 1–256 characters.");
  expect([fieldValue("Format category"), button("Apply format").disabled]).toEqual([
    "custom",
    true,
  ]);
});

// --- Rules and filters ---------------------------------------------------------------------

/** The dialog over a worksheet that takes every change at once, as the editor does. */
async function showRules(mode: DataFeatureMode, first: Partial<WorksheetModel> = {}) {
  let latest: WorksheetModel = { ...sheet, ...first };
  const root = createRoot(document.createElement("div"));
  const onClose = vi.fn();
  const draw = () =>
    root.render(
      <DataFeaturesDialog
        mode={mode}
        sheet={latest}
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
    cells: { B1: { value: "City" }, C1: { value: 0 } },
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

// --- Names -----------------------------------------------------------------------------------

test("names are defined, renamed and removed one after the other", async () => {
  const onRemove = vi.fn<Sends>(async () => {});
  const namedRanges = [
    { name: "Next", sheet: "Sheet1", formula: "=Sheet1!A1*2", scope: "Sheet1", comment: "Why" },
    { name: "Secret", sheet: "Sheet1", ref: "A1", hidden: true },
  ];
  const { onApply, onClose } = await show((onApply, onClose) => (
    <NameManagerDialog
      model={{ ...blankWorkbook(), namedRanges }}
      sheetName="Sheet1"
      range="B2:C5"
      activeCell="C3"
      {...{ onApply, onRemove, onClose }}
    />
  ));
  expect(dialog()!.textContent).not.toContain("Secret");
  await fill({ "Defined name": " Sales " });
  await click("Define name");
  const entry = {
    name: "Sales",
    scope: "",
    sheet: "Sheet1",
    ref: "B2:C5",
    comment: "",
    origin: "C3",
  };
  expect(onApply).toHaveBeenLastCalledWith(entry);
  await fill({ "Defined name": "Revenue" });
  await click("Update name");
  expect(onApply).toHaveBeenLastCalledWith({ ...entry, name: "Revenue", originalName: "Sales" });

  // Relative references are shown as seen from the active cell.
  await click("NextSheet1 · =Sheet1!C3*2Why");
  expect([fieldValue("Name refers to"), fieldValue("Name scope")]).toEqual([
    "=Sheet1!C3*2",
    "Sheet1",
  ]);
  await click("Remove name Next");
  expect(onRemove).toHaveBeenCalledWith("Next", "Sheet1");
  expect([fieldValue("Defined name"), fieldValue("Name scope")]).toEqual(["", ""]);
  expect(onClose).not.toHaveBeenCalled();
});
