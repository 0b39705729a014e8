// Whatever people do to a workbook of another program, in whatever order: nothing is lost,
// every state can be saved, and other programs find in the file what is shown here.

import { readFileSync } from "node:fs";
import path from "node:path";
import fc from "fast-check";
import { expect, test } from "vitest";
import { skipSyncing } from "../../../core/files/testing/file-faults";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import { workbookStatePart } from "../../../core/office/state-part";
import { readOfficeArchive } from "../../../core/office/zip/read-archive";
import { writeOfficeArchive } from "../../../core/office/zip/write-archive";
import { defineWorkbookName, deleteWorkbookName } from "../../edits/names/defined-names";
import { renameWorkbookName } from "../../edits/names/rename-name";
import { withSheet } from "../../edits/with-sheet";
import { setWorksheetPrintSetup } from "../../edits/worksheets/print-settings";
import { renameWorksheet } from "../../edits/worksheets/rename-worksheet";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { worksheetPrintSetup } from "../../print/print-setup";
import { foreignWorkbook } from "../../testing/foreign-workbook";
import { workbookStore } from "../../testing/workbook-store";
import { importWorkbook } from "../import/import-workbook";

skipSyncing();

// --- What people do ---------------------------------------------------------

type Edit = (model: WorkbookModel) => WorkbookModel;

const sheet = fc.nat(3);
const address = fc.constantFrom("A1", "B1", "C1", "A2", "B2", "A4", "D7", "AA3");
const cell: fc.Arbitrary<WorksheetCell | undefined> = fc.constantFrom<WorksheetCell | undefined>(
  undefined,
  { value: 5, type: "number" },
  { value: "", type: "number" },
  { value: "typed\r\n_x000D_", type: "text" },
  { value: true, format: { bold: true } },
  { value: "#N/A", type: "error" },
  { value: 0.5, format: { numberFormat: "custom", formatCode: '0.0" kg"', wrap: true } },
  { formula: "=SUM(B1:B9)", format: { font: "Times", size: 20, fill: "#FFCC00", align: "right" } },
  { formula: '=CONCAT("a",1)' },
);
const names = fc.constantFrom("Cities", "Rate", "Towns");
const titles = fc.constantFrom("Data", "More", "Bob's", "data", "Größe 1");

const onSheet =
  (position: number, change: (sheet: WorksheetModel) => Partial<WorksheetModel>): Edit =>
  (model) =>
    withSheet(model, position, (sheet) => ({ ...sheet, ...change(sheet) }));

const edit: fc.Arbitrary<Edit> = fc.oneof(
  {
    weight: 5,
    arbitrary: fc.tuple(sheet, address, cell).map(([position, address, cell]) =>
      onSheet(position, ({ cells: { [address]: _, ...cells } }) => ({
        cells: cell ? { ...cells, [address]: cell } : cells,
      })),
    ),
  },
  fc
    .tuple(
      sheet,
      fc.constantFrom<Partial<WorksheetModel>>(
        { columnWidths: { B: 30 } },
        { columnWidths: {} },
        { rowHeights: { 2: 40, 9: 20 } },
        { merges: ["A3:B3", "E1:F1"] },
        { merges: [] },
        { freezeTopRow: true },
        { freezeTopRow: false },
      ),
    )
    .map(([position, layout]) => onSheet(position, () => layout)),
  fc.tuple(sheet, fc.constantFrom("", "A1:C9")).map(
    ([position, area]): Edit =>
      (model) =>
        setWorksheetPrintSetup(model, position, {
          ...model.sheets[position]?.printSetup,
          area,
          repeatRows: "1:1",
        }),
  ),
  fc.tuple(sheet, titles).map(
    ([position, name]): Edit =>
      (model) =>
        renameWorksheet(model, position, name),
  ),
  fc.constant<Edit>((model) => ({
    ...model,
    sheets: [...model.sheets, { name: `Added ${model.sheets.length}`, cells: {} }],
  })),
  fc.tuple(names, names).map(
    ([name, newName]): Edit =>
      (model) =>
        renameWorkbookName(model, { name, newName }),
  ),
  names.map(
    (name): Edit =>
      (model) =>
        deleteWorkbookName(model, name),
  ),
  names.map(
    (name): Edit =>
      (model) =>
        defineWorkbookName(model, { name, sheet: model.sheets[0]!.name, ref: "B1" }),
  ),
);

type Step = Edit | "save" | "undo" | "redo" | "crash" | "reopen";
const step: fc.Arbitrary<Step> = fc.oneof(
  { weight: 6, arbitrary: edit },
  { weight: 3, arbitrary: fc.constantFrom<Step>("save", "undo", "undo", "redo") },
  fc.constantFrom<Step>("crash", "reopen"),
);

// --- What other programs find -----------------------------------------------

function withoutOurModel(archive: Uint8Array): Uint8Array {
  const files = readOfficeArchive(archive);
  files.delete(workbookStatePart);
  return writeOfficeArchive(files);
}

const usual = { bold: false, italic: false, underline: false, wrap: false, color: "#000000" };
const usualFormat = {
  ...usual,
  fill: "#FFFFFF",
  font: "Arial",
  size: 11,
  align: "left",
  numberFormat: "general",
};

/** The content of a workbook, however its model spells it. */
function shown({ sheets, namedRanges = [] }: WorkbookModel) {
  const shownCell = ({ value = "", formula, format }: WorksheetCell) =>
    JSON.stringify([
      formula ?? String(value),
      Object.entries({ ...usualFormat, ...format }).sort(),
    ]);
  return {
    names: namedRanges.map(({ sourceNameId: _, ...entry }) => entry),
    sheets: sheets.map((sheet) => ({
      name: sheet.name,
      cells: Object.entries(sheet.cells)
        .map(([address, cell]) => `${address} ${shownCell(cell)}`)
        .filter((text) => !text.endsWith(shownCell({})))
        .sort(),
      columnWidths: sheet.columnWidths ?? {},
      rowHeights: sheet.rowHeights ?? {},
      merges: sheet.merges ?? [],
      freezeTopRow: !!sheet.freezeTopRow,
      validations: sheet.validations,
      printSetup: worksheetPrintSetup(sheet.printSetup),
    })),
  };
}

// --- The rounds -------------------------------------------------------------

async function play(steps: Step[]) {
  const folder = scratchFolder();
  let store = workbookStore(folder);
  const file = path.join(folder, "foreign.xlsx");
  store.commitCopy(file, foreignWorkbook());

  let { id, model } = await store.open(file);
  let history = [model as WorkbookModel];
  let at = 0;
  const present = () => history[at]!;

  for (const step of [...steps, "save" as const]) {
    if (typeof step === "function") {
      let edited: WorkbookModel;
      try {
        edited = step(present());
      } catch {
        continue; // refused with a sentence, before anything has changed
      }
      history = [...history.slice(0, at + 1), edited];
      at++;
      store.draft(id, edited);
    } else if (step === "undo" || step === "redo") {
      at = Math.min(Math.max(at + (step === "undo" ? -1 : 1), 0), history.length - 1);
      store.draft(id, present());
    } else if (step === "save") {
      await store.save(id, present());
      const { model, reason } = importWorkbook(withoutOurModel(readFileSync(file)));
      expect(reason).toBe("");
      expect(shown(model)).toEqual(shown(present()));
    } else {
      if (step === "reopen") {
        await store.save(id, present());
        store.close(id);
      }
      store = workbookStore(folder);
      const draft = store.recovery()[0];
      ({ id, model } = draft ? store.recover(draft.id) : await store.open(file));
      expect(shown(model as WorkbookModel)).toEqual(shown(present()));
      history = [model as WorkbookModel];
      at = 0;
    }
  }
}

test("any round of edits, saves, crashes and reopenings loses nothing", async () => {
  await fc.assert(fc.asyncProperty(fc.array(step, { maxLength: 20 }), play), { numRuns: 60 });
});
