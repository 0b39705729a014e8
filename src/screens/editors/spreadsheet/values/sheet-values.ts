// What the cells of one worksheet show. Formulas are calculated when they are first asked
// for, and only once a day. Cells share one calculation budget; every preview and every rule at
// every cell has a budget of its own, so that none of them can stop the cells.

import { calculatesAlike } from "../../../../calculation/calculates-alike";
import { createDisplayEngine } from "../../../../calculation/display-engine";
import { CalculationBudget } from "../../../../formula/calculation-budget";
import type { DocumentView } from "../../../../core/model/document-session";
import type { WorksheetEngine } from "../../../../formula/types";
import { withUncheckedCells } from "../../../../workbook/edits/cells/entered-cells";
import { formatCellValue, numberIn } from "../../../../workbook/formats/format-cell-value";
import {
  effectiveCellFormat,
  type EffectiveCellFormat,
} from "../../../../workbook/look/effective-cell-format";
import {
  validationEvaluator,
  type ValidationEvaluator,
} from "../../../../workbook/look/entry-check";
import type {
  CellType,
  CellValue,
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../../workbook/model/workbook-model";
import { today } from "../../../today";

/** Whether formulas are calculated, or show what was stored. */
type FileState = Pick<DocumentView, "editable" | "isOpening">;

export class SheetValues {
  readonly sheet: WorksheetModel;
  /** Calculates the cells. */
  readonly engine: WorksheetEngine;
  readonly #asideBudget = new CalculationBudget();
  #aside: WorksheetEngine | undefined;
  readonly #day = today(); // formulas may ask for it
  #pauseListener: (() => void) | undefined;

  constructor(
    readonly model: WorkbookModel,
    readonly sheetIndex: number,
    private readonly file: FileState,
    before?: SheetValues,
  ) {
    this.sheet = model.sheets[sheetIndex]!;
    this.engine = createDisplayEngine(model, this.sheet.name, {
      ...this.#shows,
      ...(before && calculatesAlike(before.model, model) && { after: before.engine }),
    });
  }

  isFor(model: WorkbookModel, sheetIndex: number, { editable, isOpening }: FileState): boolean {
    return (
      this.model === model &&
      this.sheetIndex === sheetIndex &&
      this.file.editable === editable &&
      this.file.isOpening === isOpening &&
      this.#day === today()
    );
  }

  cell(address: string): WorksheetCell | undefined {
    return this.sheet.cells[address];
  }

  /** The value before it is formatted; of a formula, its result. Blank cells give "". */
  readonly value = (address: string): CellValue => {
    const { formula, value = "" } = this.cell(address) ?? {};
    return formula ? this.#result(formula, address) : value;
  };

  /** The text in the cell. */
  readonly text = (address: string): string => {
    const cell = this.cell(address);
    if (!cell) return "";
    const { date1904 = false } = this.model;
    const type = this.#storedType(cell);
    return formatCellValue(this.value(address), cell.format, { date1904, ...(type && { type }) });
  };

  /** Or a date or a time, if it is no text: its text says nothing when it is cut off. */
  readonly number = (address: string): number | undefined =>
    numberIn(this.value(address), this.#storedType(this.cell(address)));

  /** The result of a formula that is not calculated here is stored like a plain value. */
  #storedType(cell: WorksheetCell | undefined): CellType | undefined {
    return cell?.formula && this.file.editable ? undefined : cell?.type;
  }

  /** How the cell looks, with the styles of tables and the conditional formats. */
  readonly format = (address: string): EffectiveCellFormat =>
    effectiveCellFormat(
      this.sheet,
      address,
      this.value(address),
      this.#formatRule,
      this.model.defaultFormat,
    );

  /** Why the formula of a cell can't be calculated; mostly the empty text. */
  readonly refusal = (address: string): string => {
    const { formula } = this.cell(address) ?? {};
    if (!formula || !this.file.editable || !String(this.value(address)).startsWith("#")) return "";
    return this.engine.evaluateResult(formula, address).refusal?.reason ?? "";
  };

  /** What the cell would show if a formula were typed into it, or why it would show nothing. */
  readonly preview = (formula: string, address: string) => {
    const typed = withUncheckedCells(
      this.model,
      this.sheetIndex,
      new Map([[address, { formula }]]),
    );
    const values = new SheetValues(typed, this.sheetIndex, this.file);
    return values.refusal(address) || values.text(address);
  };

  /** What the formula of a rule gives at the cell, which it may read. */
  readonly rule = (formula: string, address: string) =>
    this.#fresh().evaluate(formula, `validation:${address}`);

  /** For the rules of entries, such as lists of choices. */
  get validation(): ValidationEvaluator {
    return validationEvaluator(this.#fresh());
  }

  /** True once the cells have spent their budget. */
  get isPaused(): boolean {
    return this.engine.calculationBudget.limited;
  }

  /** Calls back once when the cells have spent their budget. Gives the way to end that. */
  onPause(listener: () => void): () => void {
    this.#pauseListener = listener;
    return () => (this.#pauseListener = undefined);
  }

  /** Rules that rank cells ask for the formulas in them, whose results are there already. */
  readonly #formatRule = (formula: string, address: string) =>
    formula === this.cell(address)?.formula ? this.value(address) : this.rule(formula, address);

  #result(formula: string, address: string): CellValue {
    const result = this.engine.evaluate(formula, address) as CellValue;
    // Cells are calculated while they are drawn, when nobody else may be drawn anew.
    if (this.#pauseListener && this.isPaused) queueMicrotask(this.#pauseListener);
    return result;
  }

  get #shows() {
    const { editable, isOpening = false } = this.file;
    return { editable, isOpening };
  }

  /** Knows the finished cells, and has its budget still whole. */
  #fresh(): WorksheetEngine {
    this.#asideBudget.reset();
    return (this.#aside ??= createDisplayEngine(this.model, this.sheet.name, {
      ...this.#shows,
      budget: this.#asideBudget,
      after: this.engine,
    }));
  }
}
