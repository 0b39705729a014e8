// A balance of thousands of rows that is asked for its last cell first would begin
// every one of its formulas twice: once on the way down, until the call stack is full,
// and once when the cells above are known. The scout sees in the formulas where such a
// chain leads and calculates it from its far end.
//
// It may meet cells that nobody will ask for. So it has a budget of its own, and its
// results are charged to the calculation only as they are read.

import { isCalculationLimit } from "../formula/calculation-budget";
import { cellName } from "../formula/cell-address";
import { calculatedTree } from "../formula/formula-tree";
import type { CellPoint, FormulaAstNode } from "../formula/types";
import type { SharedCalculation } from "./sheet-engine";
import type { FormulaCell, FormulaSheet } from "./work";

type Step = {
  cell: FormulaCell;
  mentions: Mention[]; // that are still to be followed
};

type Mention = { sheet?: string | undefined; point: CellPoint };

/** `open` gives a calculator of the same workbook that shares its finished cells. */
export function chainScout(open: () => SharedCalculation): (cell: FormulaCell) => void {
  let calculator: SharedCalculation | undefined;

  function newStep(engine: FormulaSheet | undefined, address: string): Step | undefined {
    const cell = engine?.storedFormula(address);
    if (!cell || cell.isScouted) return undefined;
    cell.isScouted = true;
    return { cell, mentions: mentionedCells(cell.formula) };
  }

  /** The next formula that nobody has led to before. */
  function stepFrom({ cell, mentions }: Step): Step | undefined {
    for (let mention = mentions.pop(); mention; mention = mentions.pop()) {
      const { sheet, point } = mention;
      const engine = sheet === undefined ? cell.engine : sheetNamed(sheet);
      const next = newStep(engine, cellName(point.row, point.col));
      if (next) return next;
    }
    return undefined;
  }

  function sheetNamed(name: string): FormulaSheet | undefined {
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
          calculator.order.result(last.cell);
        }
      }
    } catch (failure) {
      if (!isCalculationLimit(failure)) throw failure;
    }
  };
}

/** The cells and the ends of ranges that a formula names. What it misses costs time and nothing else. */
function mentionedCells(formula: string): Mention[] {
  const found: Mention[] = [];
  const waiting: FormulaAstNode[] = [];
  try {
    waiting.push(calculatedTree(formula));
  } catch {
    return []; // what can't be read leads nowhere
  }
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    switch (node.kind) {
      case "cell":
        found.push(node);
        break;
      case "range":
        found.push(
          { sheet: node.sheet, point: node.first },
          { sheet: node.sheet, point: node.last },
        );
        break;
      case "group":
      case "unary":
        waiting.push(node.value);
        break;
      case "binary":
        waiting.push(node.left, node.right);
        break;
      case "call":
        waiting.push(...node.args);
    }
  }
  return found;
}
