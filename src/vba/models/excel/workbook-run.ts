// The workbook of one run, as far as the macro has changed it. The given model stays as it
// is: an edit replaces records, and all that it leaves alone stays shared. Only the lists of
// cells that this run made itself are written into, since copying one takes as long as it is.

import { createWorkbookEngine } from "../../../calculation/workbook-engine";
import { cellName } from "../../../formula/cell-address";
import type { WorkbookEngine } from "../../../formula/types";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../workbook/model/workbook-model";
import type { VbaCellArea, VbaHostOptions } from "../../host";
import { OfficeRun } from "../office-run";

export class WorkbookRun extends OfficeRun {
  #model: WorkbookModel;
  activeSheet: number; // zero-based
  activeCell: string; // as A1
  selection: VbaCellArea & { sheet: number };
  readonly #ownCells = new WeakSet<object>();
  /** Knows the values that were calculated since the last edit. */
  #calculated: WorkbookEngine | undefined;

  constructor(model: WorkbookModel, options: VbaHostOptions, start: Selected) {
    super("workbook", options.tick ?? (() => {}));
    this.#model = model;
    this.activeSheet = start.activeSheet;
    this.activeCell = start.activeCell;
    this.selection = start.selection;
  }

  get model(): WorkbookModel {
    return this.#model;
  }

  replaceModel(model: WorkbookModel): void {
    this.#model = model;
    this.#calculated = undefined;
  }

  /** Makes cells active; the first of them is the active cell. */
  select(cells: VbaCellArea & { sheet: number }): void {
    this.selection = cells;
    this.activeSheet = cells.sheet;
    this.activeCell = cellName(cells.row, cells.col);
  }

  sheet(index: number): WorksheetModel | undefined {
    return this.#model.sheets[index];
  }

  changeSheet(index: number, change: Partial<WorksheetModel>): void {
    const { sheets } = this.#model;
    const changed = sheets.with(index, { ...sheets[index]!, ...change });
    this.replaceModel({ ...this.#model, sheets: changed });
  }

  /** The record must be new, and its format too: cells share them. */
  setCell(index: number, address: string, cell: WorksheetCell): void {
    let { cells } = this.#model.sheets[index]!;
    if (!this.#ownCells.has(cells)) {
      cells = { ...cells };
      this.#ownCells.add(cells);
      this.changeSheet(index, { cells });
    }
    cells[address] = cell;
    this.#calculated = undefined;
  }

  /** Calculates as often as it is asked; what it found before is kept until the next edit. */
  engine(sheet: number): WorkbookEngine {
    const { sheets } = this.#model;
    const after = this.#calculated && { after: this.#calculated };
    this.#calculated = createWorkbookEngine(sheets, sheets[sheet]!.name, this.#model, after);
    return this.#calculated;
  }
}

/** What is active as the run begins. */
export type Selected = Pick<WorkbookRun, "activeSheet" | "activeCell" | "selection">;
