// @vitest-environment jsdom
// What each dialog sends for what was entered, and what it shows.

import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { blankWorkbook, type WorksheetModel } from "../../../../workbook/model/workbook-model";
import { alertText, button, dialog, fieldValue, fill } from "../../../testing/dialog-controls";
import { CellNoteDialog } from "./cell-note-dialog";
import { CellSizeDialog } from "./cell-size-dialog";
import { AutoFillDialog } from "./fill/autofill-dialog";
import { FillSeriesDialog } from "./fill/fill-series-dialog";
import { FormatCellsDialog } from "./format-cells-dialog";
import { InsertFunctionDialog } from "./insert-function-dialog";
import { NameManagerDialog } from "./name-manager-dialog";
import { WorksheetPageSetupDialog } from "./worksheet-page-setup-dialog";

/**
 * Loose on purpose: the dialogs send records, strings or several arguments, and one mock has to
 * fit them all.
 */
type Sends = (...sent: unknown[]) => Promise<void>;

/**
 * Draws one dialog with two mocks in place of its owner. `onApply` succeeds unless a test says
 * otherwise. The unmount is registered with the test, so it happens after a failure too and no
 * dialog is left for the next test to find.
 */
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
/**
 * What the series dialog sends when nothing is changed. There is no `stop`, and the comparison
 * treats an undefined one as equal to none.
 */
const seriesRequest = {
  orientation: "columns",
  type: "linear",
  unit: "day",
  trend: false,
  step: 1,
  copyFormat: true,
};
/**
 * `more` is laid over the empty worksheet, so a row of the table can give sizes and defaults
 * without writing out a whole sheet.
 */
const size = (axis: "row" | "column", range: string, more: Partial<WorksheetModel> = {}) =>
  function draw(onApply: Sends, onClose: () => void) {
    return <CellSizeDialog sheet={{ ...sheet, ...more }} {...{ axis, range, onApply, onClose }} />;
  };
/**
 * The cell is empty but has the percent format, so the dialog starts from that category and has to
 * find a value of its own to show.
 */
const numberFormat = (onApply: Sends, onClose: () => void) => (
  <FormatCellsDialog
    cell={{ format: { numberFormat: "percent" }, value: "", type: undefined }}
    {...{ date1904: false, onApply, onClose }}
  />
);
const pageSetup = (onApply: Sends, onClose: () => void) => (
  <WorksheetPageSetupDialog range="B2:D9" onWrite={() => {}} {...{ sheet, onApply, onClose }} />
);
/**
 * The formula engine is reduced to one that answers 1 to everything, and `onInsert` takes the
 * place that `onApply` has elsewhere.
 */
const insertFunction = (onInsert: Sends, onClose: () => void) => (
  <InsertFunctionDialog address="B2" engine={{ evaluate: () => 1 }} {...{ onInsert, onClose }} />
);

// Each row holds a title, the dialog, the fields to fill, the button and the one value to be sent.
// 2026-12-31 is day 46387 where dates count from 1900 and, 1462 days less, 44925 where they count
// from 1904. With a trend the step and the stop have no effect: the empty step raises no error and
// is sent as 1, and the 9 is not sent. The breaks "40; 20 20" become 20 and 40.
test.each<[string, Parameters<typeof show>[0], Record<string, string | boolean>, string, unknown]>([
  [
    "a note as it was typed",
    (onApply, onClose) => (
      <CellNoteDialog address="B2" note={undefined} onWrite={() => {}} {...{ onApply, onClose }} />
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
  // Compares all calls at once: exactly one, with exactly one argument.
  expect(onApply.mock.calls).toEqual([[sent]]);
  // The dialogs don't close by themselves; they ask their owner to, once, after the sending has
  // succeeded.
  expect(onClose).toHaveBeenCalledOnce();
});

// The rows hold the dialog, the entries, the button and the sentence. 3:25 spans 23 rows, three
// more than can be repeated. In the other rows a required entry is empty, or the function has no
// argument.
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
  // The entries that were turned down are still in their fields, to be corrected rather than typed
  // again.
  for (const [name, value] of Object.entries(fields)) expect(fieldValue(name)).toBe(value);
  expect([onApply.mock.calls, onClose.mock.calls]).toEqual([[], []]);
});

test("a refusal returns to the dialog, which can be closed while it waits", async () => {
  const { onApply, onClose } = await show(series());
  // Holds for the next call only; a further one succeeds again unless told otherwise.
  onApply.mockRejectedValueOnce(new Error("Unmerge the existing cells first."));
  await fill({ "Series step": "7" });
  await click("Fill series");
  expect([alertText(), fieldValue("Series step")]).toEqual([
    "Unmerge the existing cells first.",
    "7",
  ]);

  let finish = () => {};
  // The function given to a promise runs at once, so `finish` is already the real resolver before
  // the click. Until it is called the dialog stays busy.
  onApply.mockReturnValueOnce(new Promise((resolve) => void (finish = resolve)));
  await click("Fill series");
  // The old alert is gone as soon as a new attempt starts. `:disabled` also matches a button that
  // is disabled through a fieldset around it, which the `disabled` property wouldn't tell.
  expect([alertText(), button("Fill series").matches(":disabled")]).toEqual([undefined, true]);
  await click("Close Fill series");
  // Counts for the whole test, so it also shows that the refused attempt before did not close the
  // dialog.
  expect(onClose).toHaveBeenCalledOnce();
  // Ends the waiting call inside `act`, so that whatever the dialog still does on completion is
  // over before the test ends.
  await act(async () => finish());
});

test("a number format shows what the active cell would look like", async () => {
  await show(numberFormat);
  const sample = () => dialog()!.querySelector("output")!.textContent;
  // The cell is empty, so a sample number stands in: 1234.567 as a percentage with two decimals.
  expect(sample()).toBe("123456.70%");
  // An empty code counts as a code of one's own: the category changes to custom, the sample gives
  // way to the rule for codes, and the button is disabled.
  await fill({ "Number format code": "" });
  expect(sample()).toBe("Use an Excel number format code of 1–256 characters.");
  expect([fieldValue("Format category"), button("Apply format").disabled]).toEqual([
    "custom",
    true,
  ]);
});

// --- Names -----------------------------------------------------------------------------------

test("names are defined, renamed and removed one after the other", async () => {
  const onRemove = vi.fn<Sends>(async () => {});
  // The first name has a formula, a scope and a comment, so that each can be seen in the list; the
  // second is hidden and must not appear there.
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
  // Only the name was typed, and its spaces are gone. The reference is the selected range, the
  // empty scope stands for the whole workbook, and `origin` is the active cell that relative
  // references start from.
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
  // After defining, the dialog keeps the entry open, so its button now says Update and the
  // previous name goes along as `originalName`. Without it the owner couldn't tell a renamed entry
  // from a new one.
  expect(onApply).toHaveBeenLastCalledWith({ ...entry, name: "Revenue", originalName: "Sales" });

  // Relative references are shown as seen from the active cell.
  await click("NextSheet1 · =Sheet1!C3*2Why");
  expect([fieldValue("Name refers to"), fieldValue("Name scope")]).toEqual([
    "=Sheet1!C3*2",
    "Sheet1",
  ]);
  await click("Remove name Next");
  // The scope is sent with the name, as the same name may exist once for the workbook and once for
  // a worksheet.
  expect(onRemove).toHaveBeenCalledWith("Next", "Sheet1");
  // The removed entry was the one open in the fields, so they are emptied and ready for a new
  // name.
  expect([fieldValue("Defined name"), fieldValue("Name scope")]).toEqual(["", ""]);
  expect(onClose).not.toHaveBeenCalled();
});
