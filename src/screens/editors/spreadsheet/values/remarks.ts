// What is to be said of a cell that is right by itself, but not what people take it for: a formula that
// misses something, or a number that is missing in a total.

import { createWorksheetEngine } from "../../../../calculation/worksheet-engine";
import { CalculationBudget } from "../../../../formula/calculation-budget";
import type { WorksheetEngine } from "../../../../formula/types";
import { worksheetWildcard } from "../../../../functions/text/wildcards";
import { missing, someOf } from "./entered-texts";
import { type FormulaPlace, readableTree } from "./formula-place";
import { leftOutNumbers, totalsWithout } from "./left-out-numbers";
import { meantValue } from "./meant-value";
import { misreadLimit } from "./misread-limits";
import { columnOf, type MeaningEngine, missedTexts } from "./missed-texts";
import type { SheetValues } from "./sheet-values";

const knownRemarks = new WeakMap<SheetValues, Remarks>();

/** One sentence; mostly the empty text. */
export function remarkOn(values: SheetValues, address: string): string {
  const remarks = knownRemarks.get(values) ?? new Remarks(values);
  knownRemarks.set(values, remarks);
  return remarks.on(address);
}

const mostMeaningWork = 200_000; // a fifth of what the cells themselves may cost

/** Each remark is worked out once. */
class Remarks {
  readonly #known = new Map<string, string>(); // by address
  readonly #engine: WorksheetEngine;
  readonly #meaningBudget = new CalculationBudget({ work: mostMeaningWork });
  readonly #meaningEngines = new Map<string, WorksheetEngine>(); // by the texts that stay

  constructor(private readonly values: SheetValues) {
    const { model, sheet, engine } = values;
    this.#engine = createWorksheetEngine(model, sheet.name, { after: engine });
  }

  on(address: string): string {
    let remark = this.#known.get(address);
    if (remark === undefined) this.#known.set(address, (remark = this.#remark(address)));
    return remark;
  }

  #remark(address: string): string {
    const { model, sheet } = this.values;
    const place: FormulaPlace = { model, sheet, address, engine: this.#engine };
    const { formula, type } = sheet.cells[address] ?? {};
    if (this.values.isPaused) return "";
    if (!formula) return type === "number" ? missingIn(totalsWithout(place)) : "";
    const tree = readableTree(formula);
    if (!tree) return "";
    return (
      missing(missedTexts(place, tree, this.#engineFor), "this formula") ||
      misreadLimit(tree) ||
      leavingOut(leftOutNumbers(place, tree))
    );
  }

  readonly #engineFor: MeaningEngine = ({ patterns, column }) => {
    const key = JSON.stringify([column, ...patterns]);
    const known = this.#meaningEngines.get(key);
    if (known) return known;
    const { model, sheet, engine: after } = this.values;
    const { date1904 = false } = model;
    const isSought = patterns.map((pattern) => worksheetWildcard(pattern));
    const engine = createWorksheetEngine(model, sheet.name, {
      after,
      budget: this.#meaningBudget,
      readText: (text, cell) => {
        const stays =
          (column !== undefined && column === (cell ? columnOf(cell) : "")) ||
          isSought.some((matches) => matches(text));
        return stays ? text : (meantValue(text, date1904) ?? text);
      },
    });
    this.#meaningEngines.set(key, engine);
    return engine;
  };
}

function leavingOut(numbers: readonly string[]): string {
  return numbers.length === 0 ? "" : `This formula leaves out ${someOf(numbers)}.`;
}

function missingIn(totals: readonly string[]): string {
  if (totals.length === 0) return "";
  return `${someOf(totals)} ${totals.length === 1 ? "leaves" : "leave"} this out.`;
}
