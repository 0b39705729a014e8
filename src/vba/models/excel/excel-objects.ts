// The Office objects of a workbook.

import { isOnGrid, parseCellRef } from "../../../formula/cell-address";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import type { VbaCellArea, VbaHostOptions, VbaOfficeObject } from "../../host";
import { vbaFailure } from "../../runtime/values/failures";
import { members, officeObject, type FileObjects, type ObjectKind } from "../object-kinds";
import { activeRange, sheetCell } from "./addressing";
import { formatKind } from "./cell-look";
import { makeRange } from "./cells";
import { dimensionKind, sheetDimensionsKind } from "./dimensions";
import {
  excelObject,
  isExcelObject,
  type Axis,
  type ExcelKind,
  type ExcelObject,
  type ExcelObjectKind,
} from "./excel-object";
import { nameKind } from "./names/name";
import { namesKind } from "./names/names";
import { pageSetupKind } from "./page-setup";
import { rangeKind } from "./range";
import { sheetKind, sheetsKind, workbookKind } from "./workbook";
import { type Selected, WorkbookRun } from "./workbook-run";
import { worksheetFunctionKind } from "./worksheet-function";

const globalsKind: ExcelObjectKind<"globals"> = {
  members: members<WorkbookRun, ExcelObject<"globals">>({
    range: { call: activeRange, takes: ["cell1", "cell2"] },
    cells: {
      call: (run, _globals, args) => sheetCell(run, { sheet: run.activeSheet }, args),
      takes: ["rowindex", "columnindex"],
    },
  }),
};

const table: { readonly [Kind in ExcelKind]: ExcelObjectKind<Kind> } = {
  globals: globalsKind,
  workbook: workbookKind,
  sheets: sheetsKind,
  sheet: sheetKind,
  range: rangeKind,
  dimension: dimensionKind,
  sheetDimensions: sheetDimensionsKind,
  format: formatKind,
  sheetPageSetup: pageSetupKind,
  worksheetFunctions: worksheetFunctionKind,
  excelNames: namesKind,
  excelName: nameKind,
};
const kinds = new Map(Object.entries(table) as [string, ObjectKind<WorkbookRun>][]);

type Root = (run: WorkbookRun) => VbaOfficeObject;

const workbook: Root = () => excelObject("workbook", {});
const sheets: Root = () => excelObject("sheets", {});
const activeSheet: Root = (run) => excelObject("sheet", { sheet: run.activeSheet });
const lines =
  (axis: Axis): Root =>
  ({ activeSheet }) =>
    excelObject("sheetDimensions", { sheet: activeSheet, axis });
const globalMethod =
  (name: string): Root =>
  () =>
    officeObject("method", { target: excelObject("globals", {}), name });

/** These are members of the Application, too. */
const applicationRoots: Readonly<Record<string, Root>> = {
  activeworkbook: workbook,
  thisworkbook: workbook,
  activesheet: activeSheet,
  activecell: (run) => makeRange(run, run.activeSheet, run.activeCell),
  selection: ({ selection }) => excelObject("range", selection),
  sheets,
  worksheets: sheets,
  rows: lines("rows"),
  columns: lines("columns"),
  names: () => excelObject("excelNames", { sheet: undefined }),
  worksheetfunction: () => excelObject("worksheetFunctions", {}),
};
const roots = new Map<string, Root>([
  ...Object.entries(applicationRoots),
  ["range", globalMethod("range")],
  ["cells", globalMethod("cells")],
]);

export function excelObjects(
  model: WorkbookModel,
  options: VbaHostOptions,
): FileObjects<WorkbookRun> {
  const run = new WorkbookRun(model, options, selectedCells(model, options));
  return {
    run,
    kinds,
    root: (name) => roots.get(name)?.(run),
    applicationRoots: Object.keys(applicationRoots),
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
    adopt(object) {
      if (isExcelObject(object, "excelName")) run.adoptName(object);
    },
    result: () => ({
      model: run.model,
      activeSheet: run.activeSheet,
      activeCell: run.activeCell,
    }),
  };
}

/** What the editor tells about the selection, checked: it comes from outside. */
function selectedCells(
  { sheets }: WorkbookModel,
  { activeSheet = 0, activeCell = "A1", selection }: VbaHostOptions,
): Selected {
  const cell = typeof activeCell === "string" ? parseCellRef(activeCell) : undefined;
  const hasSheet = Number.isInteger(activeSheet) && activeSheet in sheets;
  if (!hasSheet || !cell || !isOnGrid(cell) || (selection && !isArea(selection)))
    throw vbaFailure("Invalid active worksheet or cell.");
  const { row, col, lastRow, lastCol } = selection ?? {
    ...cell,
    lastRow: cell.row,
    lastCol: cell.col,
  };
  return { activeSheet, activeCell, selection: { sheet: activeSheet, row, col, lastRow, lastCol } };
}

function isArea({ row, col, lastRow, lastCol }: VbaCellArea): boolean {
  return (
    [row, col, lastRow, lastCol].every(Number.isInteger) &&
    isOnGrid({ row, col }) &&
    isOnGrid({ row: lastRow, col: lastCol }) &&
    row <= lastRow &&
    col <= lastCol
  );
}
