// The workbook, its list of worksheets, and each worksheet.

import { renameWorksheet } from "../../../workbook/edits/worksheets/rename-worksheet";
import { vbaFailure } from "../../runtime/values/failures";
import { longNumber } from "../../runtime/values/numbers";
import { text } from "../../runtime/values/text";
import type { VbaValue } from "../../runtime/values/vba-value";
import { withMacroErrors } from "../macro-errors";
import { members, ownerMembers, readOnly } from "../object-kinds";
import { sheetCell, sheetRange, usedRange } from "./addressing";
import { standardHeight, standardWidth } from "./dimensions";
import { excelObject, type ExcelObject, type ExcelObjectKind } from "./excel-object";
import type { WorkbookRun } from "./workbook-run";

const workbookMember = readOnly(() => excelObject("workbook", {}));
const allSheets = { read: () => excelObject("sheets", {}) };

export const workbookKind: ExcelObjectKind<"workbook"> = {
  members: members({
    ...ownerMembers,
    parent: ownerMembers.application,
    worksheets: allSheets,
    sheets: allSheets,
    names: { read: () => excelObject("excelNames", { sheet: undefined }) },
    name: { read: () => "ThisWorkbook" }, // whatever the file is called
  }),
  moduleMembers: ["worksheets", "sheets", "names", "name", "parent", "application", "creator"],
  isSame: () => true,
};

export const sheetsKind: ExcelObjectKind<"sheets"> = {
  members: members<WorkbookRun, ExcelObject<"sheets">>({
    ...ownerMembers,
    parent: workbookMember,
    count: { read: ({ model }) => longNumber(model.sheets.length) },
  }),
  call(run, _sheets, args) {
    if (args.length !== 1) throw vbaFailure("Choose one worksheet.");
    return excelObject("sheet", { sheet: sheetPosition(run, args[0]) });
  },
  items: ({ model }) => model.sheets.map((_, sheet) => excelObject("sheet", { sheet })),
  isSame: () => true,
};

/** A number is a position from 1, anything else a name. */
function sheetPosition({ model }: WorkbookRun, chosen: VbaValue): number {
  const name = typeof chosen === "number" ? undefined : text(chosen).toLowerCase();
  const found =
    name === undefined
      ? (chosen as number) - 1
      : model.sheets.findIndex((sheet) => sheet.name.toLowerCase() === name);
  if (!model.sheets[found]) throw vbaFailure("Worksheet not found.");
  return found;
}

export const sheetKind: ExcelObjectKind<"sheet"> = {
  members: members<WorkbookRun, ExcelObject<"sheet">>({
    ...ownerMembers,
    parent: workbookMember,
    index: { read: (_run, { sheet }) => longNumber(sheet + 1) },
    name: { read: (run, { sheet }) => run.sheet(sheet)!.name, write: rename },
    standardheight: { read: (run, { sheet }) => standardHeight(run.sheet(sheet)!) },
    standardwidth: { read: (run, { sheet }) => standardWidth(run.sheet(sheet)!) },
    names: { read: (_run, { sheet }) => excelObject("excelNames", { sheet }) },
    pagesetup: { read: (_run, { sheet }) => excelObject("sheetPageSetup", { sheet }) },
    rows: { read: (_run, { sheet }) => excelObject("sheetDimensions", { sheet, axis: "rows" }) },
    columns: {
      read: (_run, { sheet }) => excelObject("sheetDimensions", { sheet, axis: "columns" }),
    },
    range: { call: sheetRange, takes: ["cell1", "cell2"] },
    cells: { call: sheetCell, takes: ["rowindex", "columnindex"] },
    usedrange: { read: (run, { sheet }) => usedRange(run, sheet) },
    activate: {
      call(run, { sheet }) {
        run.select({ sheet, row: 0, col: 0, lastRow: 0, lastCol: 0 });
        return undefined;
      },
    },
    /** Formulas are calculated whenever a value is read. */
    calculate: { call: () => undefined },
  }),
  moduleMembers: [
    ...["range", "cells", "rows", "columns", "names", "pagesetup", "usedrange", "name", "index"],
    ...["standardheight", "standardwidth", "activate", "calculate"],
    ...["parent", "application", "creator"],
  ],
  isSame: (one, other) => one.sheet === other.sheet,
};

function rename(run: WorkbookRun, { sheet }: ExcelObject<"sheet">, name: VbaValue): void {
  const renamed = withMacroErrors(undefined, () =>
    renameWorksheet(run.model, sheet, name as string),
  );
  run.replaceModel(renamed);
  run.edited();
}
