// @vitest-environment jsdom
// The dialogs over an open workbook: what is entered changes it in one step, and what is
// refused leaves it as it was.

import { act } from "react";
import { expect, test } from "vitest";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import { alertText, button, dialog, fieldValue, fill } from "../../../testing/dialog-controls";
import type { OpenWorkbook } from "../open-workbook";
import { openInPage } from "../testing/open-in-page";
import { openCellNote } from "./cell-note-dialog";
import { openCellSize } from "./cell-size-dialog";
import { openCreateAnalysis } from "./create-analysis-dialog";
import { openAutoFill } from "./fill/autofill-dialog";
import { openFillSeries } from "./fill/fill-series-dialog";
import { openFlashFill } from "./fill/flash-fill-dialog";
import { openFormatCells } from "./format-cells-dialog";
import { openInsertFunction } from "./insert-function-dialog";
import { openNameManager } from "./name-manager-dialog";
import { openDataFeatures } from "./rules/data-features-dialog";
import { openNewWorksheet, openRenameWorksheet } from "./worksheet-dialogs";
import { openPageSetup } from "./worksheet-page-setup-dialog";

/**
 * Shared by all tests here and compared by identity, so no edit may change it in place. D1 reaches
 * B2:B3 through the name Sales, and C2 is the one example that Flash Fill learns from.
 */
const model: WorkbookModel = {
  kind: "workbook",
  sheets: [
    {
      name: "Sheet1",
      cells: {
        A1: { value: "Name" },
        B1: { value: "Points" },
        A2: { value: "Ada Byron" },
        A3: { value: "Alan Turing" },
        B2: { value: 3 },
        B3: { value: 4 },
        C2: { value: "Byron", type: "text" },
        D1: { formula: "=SUM(Sales)" },
      },
    },
  ],
  namedRanges: [{ name: "Sales", sheet: "Sheet1", ref: "B2:B3" }],
};

/**
 * The active cell is the first corner of the selection: "B2:B4" gives B2, and a single "A2" has no
 * colon and gives itself. A `refusal` is the sentence with which saving an edit is turned down;
 * the empty default refuses nothing.
 */
async function open(selection: string, refusal = "") {
  const opened = await openInPage(model, { refusal });
  opened.workbook.selectRange(selection, selection.split(":")[0]);
  return opened;
}

/**
 * The async `act` also waits for the promises that a click starts, so the edit and the closing of
 * the dialog are done before the next line.
 */
const click = (name: string) => act(async () => button(name).click());

type Open = (workbook: OpenWorkbook) => void;

/**
 * The expected object is matched in part, but arrays must agree in length. One entry in `sheets`
 * therefore also says that the edit added no worksheet.
 */
const inSheet = (sheet: object) => ({ sheets: [sheet] });
const inCells = (cells: object) => inSheet({ cells });

// Each row holds a title, the selection, the dialog to open, the fields to fill by label, the
// button to press and the part of the model to expect. For the series, B2 holds 3 and a step of 2
// gives 5 and 7, replacing the 4 in B3. The pattern 3, 4 continues with 5 and 6, and its
// destination may be typed in small letters.
test.each<[string, string, Open, Record<string, string | boolean>, string, object]>([
  [
    "a note",
    "A2",
    openCellNote,
    { Note: " Who? " },
    "Save note",
    inCells({ A2: { value: "Ada Byron", note: { author: "Tamwick user", text: "Who?" } } }),
  ],
  [
    "a series",
    "B2:B4",
    openFillSeries,
    { "Series step": "2" },
    "Fill series",
    inCells({ B3: { value: 5 }, B4: { value: 7 } }),
  ],
  [
    "a continued pattern",
    "B2:B3",
    openAutoFill,
    { "AutoFill destination": "b2:b5" },
    "Fill cells",
    inCells({ B4: { value: 5 }, B5: { value: 6 } }),
  ],
  [
    "heights",
    "A2:B3",
    (workbook) => openCellSize(workbook, "row"),
    { "Row height in points": "30" },
    "Apply size",
    inSheet({ rowHeights: { 2: 30, 3: 30 } }),
  ],
  [
    "a number format",
    "B2:B3",
    openFormatCells,
    { "Format category": "percent" },
    "Apply format",
    inCells({ B3: { value: 4, format: { numberFormat: "percent" } } }),
  ],
  [
    "a function",
    "E5",
    openInsertFunction,
    { Formula: "=SUM(B2:B3)" },
    "Insert into E5",
    inCells({ E5: { formula: "=SUM(B2:B3)" } }),
  ],
  [
    "a chart",
    "A1:B3",
    (workbook) => openCreateAnalysis(workbook, "chart"),
    { "Chart title": "Who", "Chart type": "pie" },
    "Create",
    inSheet({ charts: [{ type: "pie", name: "Who", ref: "A1:B3" }] }),
  ],
  [
    "a rule",
    "B2:B3",
    (workbook) => openDataFeatures(workbook, "validation"),
    { "Choices, one per line": "3\n4" },
    "Add rule",
    inSheet({ validations: [{ ref: "B2:B3", items: ["3", "4"] }] }),
  ],
  [
    "page setup",
    "A1",
    openPageSetup,
    { Landscape: true },
    "Save page setup",
    inSheet({ printSetup: { landscape: true, pageNumbers: true } }),
  ],
  [
    "a worksheet",
    "B2",
    openNewWorksheet,
    { "Worksheet name": "More" },
    "Add worksheet",
    { sheets: [{}, { name: "More" }] },
  ],
  [
    "the name of a worksheet",
    "B2",
    openRenameWorksheet,
    { "Worksheet name": "Points" },
    "Rename worksheet",
    inSheet({ name: "Points" }),
  ],
])("%s is stored in one step", async (_, selection, openDialog, fields, action, stored) => {
  const { workbook, messages } = await open(selection);
  await act(async () => openDialog(workbook));
  await fill(fields);
  await click(action);
  // The dialog has closed itself and no message was shown, so a refused edit fails here, before
  // the model is compared.
  expect([dialog(), messages]).toEqual([null, []]);
  expect(workbook.model).toMatchObject(stored);
  await workbook.undo();
  // Identity, not equality: one undo must bring back the very object. A dialog that stored its
  // change as two edits would stop at the model between them.
  expect(workbook.model).toBe(model);
});

test("what the main process refuses stays in its dialog", async () => {
  const { workbook, messages } = await open("A2", "This workbook can’t be saved.");
  await act(async () => openCellNote(workbook));
  await fill({ Note: "Who?" });
  await click("Save note");
  // The dialog shows the same sentence that was reported as the message, and the typed note is
  // still in its field to be sent again.
  expect([alertText(), fieldValue("Note")]).toEqual([messages[0], "Who?"]);
  // The same object as before, so the refused note left no trace, not even an equal copy.
  expect(workbook.model).toBe(model);
});

test("a filter starts at the top, and a summary on its own worksheet", async () => {
  const { workbook } = await open("A1:B3");
  await act(async () => openDataFeatures(workbook, "filter"));
  await fill({ "Filter column": "1", Condition: "greaterThan", "Comparison value": "3" });
  await click("Apply filter");
  expect(workbook.sheet.autoFilter!.columns).toHaveLength(1);
  // Applying the filter moved both the active cell and the selection from A1:B3 to A1.
  expect([workbook.activeCell, workbook.selection]).toEqual(["A1", "A1"]);

  // Needed because the filter has just reduced the selection to A1, and the analysis dialog takes
  // its source range from the selection.
  workbook.selectRange("A1:B3");
  await act(async () => openCreateAnalysis(workbook, "pivot"));
  await click("Create");
  // `workbook.sheet` is the active worksheet, so the name shows that the view moved to the
  // summary. No field was filled: the start values group by Name and sum Points, and 7 is the
  // total of 3 and 4.
  expect(workbook.sheet).toMatchObject({ name: "Pivot summary", cells: { B4: { value: 7 } } });
  expect(workbook.view.analysisPanel).toBe(true);
});

test("a renamed name is followed by the formulas that use it", async () => {
  const { workbook } = await open("A1");
  await act(async () => openNameManager(workbook));
  // The label is the text of the list entry run together: the name, its scope Workbook, then the
  // reference.
  await click("SalesWorkbook · Sheet1!B2:B3");
  await fill({ "Defined name": "SALES", "Name refers to": "$B$2:$B$4" });
  await click("Update name");
  // The dollar signs are accepted but not stored. The full comparison also shows that the entry
  // was replaced, with no second one under the old name.
  expect(workbook.model.namedRanges).toEqual([{ name: "SALES", sheet: "Sheet1", ref: "B2:B4" }]);
  expect(workbook.sheet.cells.D1).toEqual({ formula: "=SUM(SALES)" });
  // Unlike the dialogs above, this one stays open after a change, so that several names can be
  // edited in a row.
  expect(dialog()).not.toBeNull();
});

test("a Flash Fill is applied to the workbook that its preview was made from", async () => {
  const { workbook } = await open("C2:C3");
  await act(async () => openFlashFill(workbook));
  const apply = () => button("Apply Flash Fill");
  // Nothing can be applied before a preview exists.
  expect(apply().disabled).toBe(true);
  await click("Preview pattern");
  expect(dialog()!.textContent).toContain("1 example · 1 blank cells to fill · source A, B");
  // The copy has the same contents but is a new object. That alone makes the preview outdated,
  // which the alert after the next click shows.
  await act(() => workbook.queueEdit((model) => ({ ...model })));
  await click("Apply Flash Fill");
  expect(alertText()).toBe("The worksheet changed after this preview. Preview Flash Fill again.");
  expect(apply().disabled).toBe(false);

  // Changing the source drops both the alert and the old preview, so Apply is disabled until the
  // pattern is previewed again.
  await fill({ "Flash Fill source range": "a2:a3" });
  expect([alertText(), apply().disabled]).toEqual([undefined, true]);
  await click("Preview pattern");
  await click("Apply Flash Fill");
  // C2 shows Byron for "Ada Byron", the second word of column A, so "Alan Turing" gives Turing in
  // C3.
  expect([dialog(), workbook.sheet.cells.C3!.value]).toEqual([null, "Turing"]);
});
