// A balance of thousands of rows that is asked for its last cell first would begin
// every one of its formulas twice: once on the way down, until the call stack is full,
// and once when the cells above are known. The scout reads from the formulas' text
// where such a chain leads and calculates it from its far end.
//
// It may meet cells that nobody will ask for. So it has a budget of its own, and its
// results are charged to the calculation only as they are read.

import { isCalculationLimit } from "../calculation-budget";
import type { FormulaCell } from "./calculation-order";
import type { Calculator } from "./calculator";
import type { ZezavavEngine } from "./zezavav-engine";

type Step = {
  engine: ZezavavEngine;
  address: string;
  formula: string;
  read: number; // characters of the formula
};

/** `open` gives a calculator of the same workbook that shares its finished cells. */
export function chainScout(open: () => Calculator): (cell: FormulaCell) => void {
  let calculator: Calculator | undefined;
  const seen = new Map<ZezavavEngine, Set<string>>();

  /** A formula cell that no step has led to before. */
  function newStep(engine: ZezavavEngine, address: string): Step | undefined {
    const formula = engine.sheet.cells[address]?.formula;
    if (!formula) return undefined;
    let addresses = seen.get(engine);
    if (!addresses) seen.set(engine, (addresses = new Set()));
    if (addresses.has(address)) return undefined;
    addresses.add(address);
    return { engine, address, formula, read: 0 };
  }

  /** The next formula cell that a formula mentions. */
  function stepFrom(last: Step): Step | undefined {
    cellMention.lastIndex = last.read;
    for (
      let found = cellMention.exec(last.formula);
      found;
      found = cellMention.exec(last.formula)
    ) {
      last.read = cellMention.lastIndex;
      const [, sheet, column, row] = found;
      const engine = sheet === undefined ? last.engine : sheetNamed(sheet.replaceAll("'", ""));
      const next = engine && newStep(engine, column!.toUpperCase() + row!);
      if (next) return next;
    }
    return undefined;
  }

  function sheetNamed(name: string): ZezavavEngine | undefined {
    try {
      return calculator!.engine(name);
    } catch {
      return undefined;
    }
  }

  return ({ engine, id }) => {
    calculator ??= open();
    const first = newStep(calculator.engine(engine.sheet.name), id);
    const path = first ? [first] : [];
    try {
      for (let last = path.at(-1); last; last = path.at(-1)) {
        const next = stepFrom(last);
        if (next) path.push(next);
        else {
          path.pop();
          last.engine.evaluate(last.formula, last.address);
        }
      }
    } catch (failure) {
      if (!isCalculationLimit(failure)) throw failure;
    }
  };
}

const separator = String.raw`\s"!(),:=*/+&<>^-`;

// Only a hint: what it finds in a text, or misses in a name, costs time and nothing else.
const cellMention = new RegExp(
  String.raw`(?<=^|[${separator}])(?:('[^']+'|[^'${separator}]+)!)?\$?([a-z]{1,3})\$?([1-9][0-9]{0,6})(?![\w.(])`,
  "gi",
);
