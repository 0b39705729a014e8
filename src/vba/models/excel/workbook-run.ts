// The workbook of one run, as far as the macro has changed it. The given model stays as it
// is: an edit replaces records, and all that it leaves alone stays shared. Only the lists of
// cells that this run made itself are written into, since copying one takes as long as it is.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { cellName } from "../../../formula/cell-address";
import type { EvaluationResult, WorksheetEngine } from "../../../formula/types";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../workbook/model/workbook-model";
import type { WorkbookName } from "../../../workbook/model/workbook-name";
import type { VbaCellArea, VbaHostOptions } from "../../host";
import { OfficeRun } from "../office-run";
import { excelObject, type ExcelObject } from "./excel-object";

export class WorkbookRun extends OfficeRun {
  #model: WorkbookModel;
  readonly locale: string | undefined;
  activeSheet: number; // zero-based
  activeCell: string; // as A1
  selection: VbaCellArea & { sheet: number };
  /** Comments of deleted names, kept from run to run. */
  readonly comments: Map<string, string>;
  readonly #names = new Map<WorkbookName, ExcelObject<"excelName">>();
  readonly #ownCells = new WeakSet<object>();
  /** Knows the values that were calculated since the last edit. */
  #engine: WorksheetEngine | undefined;
  #isVolatile = false; // one of its values was

  constructor(model: WorkbookModel, options: VbaHostOptions, start: Selected) {
    super("workbook", options.tick ?? (() => {}));
    this.#model = model;
    this.locale = options.locale;
    this.comments = (options.nameMetadataCache ?? new Map()) as Map<string, string>;
    this.activeSheet = start.activeSheet;
    this.activeCell = start.activeCell;
    this.selection = start.selection;
  }

  get model(): WorkbookModel {
    return this.#model;
  }

  replaceModel(model: WorkbookModel): void {
    this.#followNames(model.namedRanges ?? []);
    this.#model = model;
    this.#engine = undefined;
  }

  /** The one object of a name. */
  nameObject(definition: WorkbookName): ExcelObject<"excelName"> {
    const known = this.#names.get(definition);
    return known ?? this.adoptName(excelObject("excelName", { definition, deleted: false }));
  }

  adoptName(name: ExcelObject<"excelName">): ExcelObject<"excelName"> {
    if (!name.deleted) this.#names.set(name.definition, name);
    return name;
  }

  /** A changed name is at the place of the old one. Only deleting one moves the others. */
  #followNames(names: readonly WorkbookName[]): void {
    const { namedRanges = [] } = this.#model;
    if (names === namedRanges || this.#names.size === 0 || names.length < namedRanges.length)
      return;
    for (const name of [...this.#names.values()]) {
      const now = names[namedRanges.indexOf(name.definition)];
      if (!now || now === name.definition) continue;
      this.#names.delete(name.definition);
      name.definition = now;
      this.#names.set(now, name);
    }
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

  editedCell(): void {
    this.edited(1, "Macro exceeds the cell-edit limit.");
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
    this.#engine = undefined;
  }

  /**
   * Calculates formulas of a worksheet, all within one budget. What earlier calls have found
   * is known until the next edit, but for what depends on the clock or on chance.
   */
  calculator(sheet: number): CalculateFormula {
    const { name } = this.#model.sheets[sheet]!;
    if (!this.#engine || this.#isVolatile)
      this.#engine = createWorksheetEngine(this.#model, name, { after: this.#engine });
    else this.#engine.calculationBudget.reset();
    this.#isVolatile = false;
    const engine = this.#engine.forSheet(name);
    return (formula, id) => {
      const result = engine.evaluateResult(formula, id);
      if (result.isVolatile) this.#isVolatile = true;
      return result;
    };
  }
}

/** The id is the address of the formula's cell, or "validation:" and an address. */
export type CalculateFormula = (formula: string, id: string) => EvaluationResult;

/** What is active as the run begins. */
export type Selected = Pick<WorkbookRun, "activeSheet" | "activeCell" | "selection">;
