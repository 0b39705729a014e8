// A balance of thousands of rows that is asked for its last cell first would begin
// every one of its formulas twice: once on the way down, until the call stack is full,
// and once when the cells above are known. The scout reads from the formulas' text
// where such a chain leads and calculates it from its far end.
//
// It may meet cells that nobody will ask for. So it has a budget of its own, and its
// results are charged to the calculation only as they are read.

import { isCalculationLimit } from "../formula/calculation-budget";
import type { SharedCalculation } from "./sheet-engine";
import type { FormulaCell, FormulaSheet } from "./work";

type Step = {
  cell: FormulaCell;
  mentions: readonly string[]; // cells that the formula seems to mention
  followed: number; // of them
};

/** `open` gives a calculator of the same workbook that shares its finished cells. */
export function chainScout(open: () => SharedCalculation): (cell: FormulaCell) => void {
  let calculator: SharedCalculation | undefined;

  function newStep(engine: FormulaSheet | undefined, address: string): Step | undefined {
    const cell = engine?.storedFormula(address);
    if (!cell || cell.isScouted) return undefined;
    cell.isScouted = true;
    return { cell, mentions: cell.formula.match(cellMention) ?? [], followed: 0 };
  }

  /** The next formula that nobody has led to before. */
  function stepFrom(last: Step): Step | undefined {
    while (last.followed < last.mentions.length) {
      const mention = last.mentions[last.followed++]!;
      const address = mention.lastIndexOf("!") + 1;
      const engine = address > 0 ? sheetNamed(mention.slice(0, address - 1)) : last.cell.engine;
      const next = newStep(engine, plainAddress(mention.slice(address)));
      if (next) return next;
    }
    return undefined;
  }

  function sheetNamed(written: string): FormulaSheet | undefined {
    try {
      return calculator!.engine(written.replaceAll("'", ""));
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
          calculator.order.result(last.cell);
        }
      }
    } catch (failure) {
      if (!isCalculationLimit(failure)) throw failure;
    }
  };
}

function plainAddress(written: string): string {
  return written.includes("$") ? written.replaceAll("$", "") : written;
}

const separator = String.raw`\s"!(),:=*/+&<>^-`;

// Only a hint: what it finds in a text, or misses in a name, costs time and nothing else.
const cellMention = new RegExp(
  String.raw`(?<![^${separator}])(?:(?:'[^']+'|[^'${separator}]+)!)?\$?[A-Z]{1,3}\$?[1-9][0-9]{0,6}(?![\w.(])`,
  "g",
);
