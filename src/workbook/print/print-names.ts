// Print areas and print titles as files know them: built-in names, one worksheet's
// each. They are no entries of the workbook's own names.

import { dataRange, getColName } from "../../formula/cell-address";
import { quotedSheet } from "../../formula/formula-scanner";
import type { WorksheetPrintSetup } from "../model/print-setup";
import type { WorkbookModel } from "../model/workbook-model";
import { worksheetPrintSetup } from "./print-setup";

type PrintName = {
  name: "_xlnm.Print_Area" | "_xlnm.Print_Titles";
  index: number; // of the worksheet, from 0
  value: string; // such as 'Sales'!$1:$2,'Sales'!$A:$A
};

/** In the order of the worksheets, each with its area before its titles. */
export function worksheetPrintNames({ sheets }: Pick<WorkbookModel, "sheets">): PrintName[] {
  return sheets.flatMap(({ name, printSetup }, index) => {
    if (!printSetup) return [];
    const setup = worksheetPrintSetup(printSetup);
    const sheet = quotedSheet(name);
    const titles = [titleRows(setup), titleColumns(setup)].filter(Boolean);
    const names: PrintName[] = [];
    if (setup.area)
      names.push({ name: "_xlnm.Print_Area", index, value: sheet + lockedArea(setup.area) });
    if (titles.length > 0) {
      const value = titles.map((title) => sheet + title).join(",");
      names.push({ name: "_xlnm.Print_Titles", index, value });
    }
    return names;
  });
}

function lockedArea(area: string): string {
  const { start, end } = dataRange(area);
  return [start, end].map(({ row, col }) => `$${getColName(col)}$${row + 1}`).join(":");
}

function titleRows({ repeatRows }: WorksheetPrintSetup): string {
  const [first, last = first] = repeatRows.split(":");
  return first ? `$${first}:$${last}` : "";
}

function titleColumns({ repeatColumns }: WorksheetPrintSetup): string {
  const [first, last] = repeatColumns.split(":");
  return first ? `$${first}:$${last || first}` : "";
}
