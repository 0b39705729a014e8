// The Office objects of a workbook.

import { isOnGrid, parseCellRef } from "../../../formula/cell-address";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import type { VbaHostOptions, VbaOfficeObject } from "../../host";
import { vbaFailure } from "../../runtime/values/failures";
import type { FileObjects, ObjectKind } from "../object-kinds";
import { excelObject } from "./excel-object";
import { sheetKind, sheetsKind, workbookKind } from "./workbook";
import { WorkbookRun } from "./workbook-run";

const kinds = new Map<string, ObjectKind<WorkbookRun>>(
  Object.entries({
    workbook: workbookKind,
    sheets: sheetsKind,
    sheet: sheetKind,
  } as Record<string, ObjectKind<WorkbookRun>>),
);

type Root = (run: WorkbookRun) => VbaOfficeObject;

const workbook: Root = () => excelObject("workbook", {});
const sheets: Root = () => excelObject("sheets", {});
const activeSheet: Root = (run) => excelObject("sheet", { sheet: run.activeSheet });

const roots = new Map<string, Root>([
  ["activeworkbook", workbook],
  ["thisworkbook", workbook],
  ["sheets", sheets],
  ["worksheets", sheets],
  ["activesheet", activeSheet],
]);

export function excelObjects(
  model: WorkbookModel,
  options: VbaHostOptions,
): FileObjects<WorkbookRun> {
  const { activeSheet: sheet = 0, activeCell = "A1" } = options;
  const cell = parseCellRef(activeCell);
  if (!model.sheets[sheet] || !cell || !isOnGrid(cell))
    throw vbaFailure("Invalid active worksheet or cell.");
  const { row, col } = cell;
  const area = options.selection ?? { row, col, lastRow: row, lastCol: col };
  const selected = { activeSheet: sheet, activeCell, selection: { ...area, sheet } };
  const run = new WorkbookRun(model, options, selected);
  return {
    run,
    kinds,
    root: (name) => roots.get(name)?.(run),
    applicationRoots: ["worksheets", "sheets"],
    moduleObject(binding) {
      if (binding.kind !== "sheet") return workbook(run);
      const name = binding.sheetName.toLowerCase();
      const found = run.model.sheets.filter((one) => one.name.toLowerCase() === name);
      if (found.length !== 1)
        throw vbaFailure(
          "VBA worksheet host no longer matches its code name. Reset the project before running again.",
        );
      return excelObject("sheet", { sheet: run.model.sheets.indexOf(found[0]!) });
    },
    result: () => ({
      model: run.model,
      activeSheet: run.activeSheet,
      activeCell: run.activeCell,
    }),
  };
}
