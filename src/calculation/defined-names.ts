// Defined names in formulas: what each use of one stands for, and its value.

import { dataRange } from "../formula/cell-address";
import { calculatedTree } from "../formula/formula-tree";
import { isSameName, nameKey } from "../formula/identifiers";
import {
  bindNamedFormulaWorksheet,
  hasWorksheetRelativeNameReferences,
  translateNamedFormula,
} from "../formula/names/named-references";
import type { FormulaAstNode, FormulaValue } from "../formula/types";
import { failWith } from "../formula/values/worksheet-errors";
import type { WorkbookName } from "../workbook/model/workbook-name";
import { findNamedRange, nameScope } from "../workbook/names/find-name";
import type { SharedCalculation, SheetEngine } from "./sheet-engine";
import type { NameResults, Run } from "./work";

const mostVisits = 10_000; // within one formula
const deepestNesting = 128;

/** A name as a formula uses it. */
type NameUse = {
  readonly entry: WorkbookName;
  readonly caller: string; // the worksheet that its bare "!" stands for
  readonly isQualified: boolean;
  readonly origin: string; // the cell from which its relative references count
  readonly key: string; // the same for uses with the same result
};

/** `worksheet` is that of the formula; `sheet` is one written before the name. */
export function nameUse(
  { workbook, order: { run } }: SharedCalculation,
  worksheet: string,
  { name, sheet }: { name: string; sheet?: string | undefined },
  origin = run.place.currentCell ?? "A1",
): NameUse {
  const { name: outer } = run.place;
  const entry = findNamedRange(workbook, sheet ?? (outer ? "" : worksheet), name);
  if (!entry) {
    if (!workbook.namedRanges.some((other) => isSameName(other.name, name)))
      run.hasUnknownName = true;
    return failWith("#NAME?");
  }
  const scope = nameScope(entry);
  const caller = scope || outer?.caller || worksheet;
  const isQualified = !scope && (sheet !== undefined || !!outer?.isQualified);
  if (isQualified && hasWorksheetRelativeNameReferences(entry.formula ?? "")) failWith("#REF!");
  const key = `${nameKey(caller)}!${origin}!${isQualified}`;
  return { entry, caller, isQualified, origin, key };
}

export function definedNameValue(calculator: SharedCalculation, use: NameUse): FormulaValue {
  const { run } = calculator.order;
  const { entry, key } = use;
  countVisit(run);
  const { finished } = resultsOf(run, entry);
  const known = finished.get(key);
  if (known !== undefined) return known;
  return withinName(calculator, use, (engine, tree) => {
    if (!tree) return rangeValue(engine, entry);
    const value = engine.evalArg(tree);
    finished.set(key, value);
    return value;
  });
}

/** Names that use each other twice would soon take forever. */
export function countVisit(run: Run): void {
  if (++run.nameVisits > mostVisits) failWith("#NUM!");
}

/**
 * Calculates something of a name as its formula sees the workbook. `calculate` gets the
 * engine of the name's worksheet and the tree of its formula, if the name has one.
 */
export function withinName<Result>(
  calculator: SharedCalculation,
  { entry, caller, isQualified, origin, key }: NameUse,
  calculate: (engine: SheetEngine, tree: FormulaAstNode | undefined) => Result,
): Result {
  const { run } = calculator.order;
  const { active } = resultsOf(run, entry);
  if (active.has(key)) failWith("#CIRCULAR!");
  if (run.nameDepth >= deepestNesting) failWith("#NUM!");

  const { place, isWithinList } = run;
  active.add(key);
  run.nameDepth++;
  try {
    if (entry.formula === undefined) return calculate(calculator.engine(entry.sheet), undefined);
    run.place = { currentCell: origin, name: { caller, isQualified } };
    run.isWithinList = true; // other programs calculate names for each cell of a range
    const moved = translateNamedFormula(entry.formula, origin);
    const bound = hasWorksheetRelativeNameReferences(moved)
      ? bindNamedFormulaWorksheet(moved, caller)
      : moved;
    return calculate(calculator.engine(entry.sheet), calculatedTree(bound));
  } finally {
    run.place = place;
    run.isWithinList = isWithinList;
    run.nameDepth--;
    active.delete(key);
  }
}

function resultsOf(run: Run, entry: WorkbookName): NameResults {
  run.names ??= new Map();
  let results = run.names.get(entry);
  if (!results) run.names.set(entry, (results = { finished: new Map(), active: new Set() }));
  return results;
}

function rangeValue(engine: SheetEngine, { ref = "#REF!" }: WorkbookName): FormulaValue {
  if (ref === "#REF!") return failWith("#REF!");
  return engine.areaValue({ sheet: engine.sheet.name, ...dataRange(ref) });
}
