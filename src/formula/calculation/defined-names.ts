// The values of defined names in formulas.

import { failWith } from "../../functions/worksheet-errors";
import type { WorkbookName } from "../../workbook/model/workbook-name";
import { findNamedRange, nameScope } from "../../workbook/names/find-name";
import { isSameName, nameKey } from "../identifiers";
import {
  bindNamedFormulaWorksheet,
  hasWorksheetRelativeNameReferences,
  translateNamedFormula,
} from "../named-references";
import type { FormulaValue } from "../types";
import type { NameResults, Run } from "./calculation-order";
import type { Calculator } from "./calculator";

const mostVisits = 10_000; // within one formula
const deepestNesting = 128;

/** The worksheet is that of the formula; `qualifier` is one written before the name. */
export function definedNameValue(
  calculator: Calculator,
  worksheet: string,
  name: string,
  qualifier?: string,
): FormulaValue {
  const { workbook, order } = calculator;
  const { run } = order;
  const { currentCell: origin = "A1", name: outer } = run.place;
  const entry = findNamedRange(workbook, qualifier ?? (outer ? "" : worksheet), name);
  if (!entry) {
    if (!workbook.namedRanges.some((other) => isSameName(other.name, name))) run.unresolvedNames++;
    return failWith("#NAME?");
  }

  const scope = nameScope(entry);
  const caller = scope || outer?.caller || worksheet;
  const isQualified = !scope && (qualifier !== undefined || !!outer?.isQualified);
  if (isQualified && hasWorksheetRelativeNameReferences(entry.formula ?? "")) failWith("#REF!");
  if (++run.nameVisits > mostVisits) failWith("#NUM!");

  const key = `${nameKey(caller)}!${origin}!${isQualified}`;
  const results = resultsOf(run, entry);
  const known = results.finished.get(key);
  if (known !== undefined) return known;
  if (results.active.has(key)) failWith("#CIRCULAR!");
  if (run.nameDepth >= deepestNesting) failWith("#NUM!");

  const { place, outcomes } = run;
  results.active.add(key);
  run.nameDepth++;
  try {
    if (entry.formula === undefined) return rangeValue(calculator, entry);
    run.place = { currentCell: origin, name: { caller, isQualified } };
    run.outcomes = undefined;
    const moved = translateNamedFormula(entry.formula, origin);
    const bound = hasWorksheetRelativeNameReferences(moved)
      ? bindNamedFormulaWorksheet(moved, caller)
      : moved;
    const value = calculator.engine(entry.sheet).evaluateExpression(bound.slice(1));
    results.finished.set(key, value);
    return value;
  } finally {
    run.place = place;
    run.outcomes = outcomes;
    run.nameDepth--;
    results.active.delete(key);
  }
}

function resultsOf(run: Run, entry: WorkbookName): NameResults {
  run.names ??= new Map();
  let results = run.names.get(entry);
  if (!results) run.names.set(entry, (results = { finished: new Map(), active: new Set() }));
  return results;
}

/** One cell gives its value, a longer address the list of its cells. */
function rangeValue(calculator: Calculator, { sheet, ref = "#REF!" }: WorkbookName): FormulaValue {
  if (ref === "#REF!") return failWith("#REF!");
  const [first, last] = ref.replaceAll("$", "").split(":");
  const values = calculator.engine(sheet).getRangeValues(first!, last ?? first!);
  return last === undefined ? values[0]! : values;
}
