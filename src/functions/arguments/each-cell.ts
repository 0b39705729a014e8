// Finds arguments such as --ISNUMBER(A1:A9) or A1:A9*B1:B9, which other programs
// calculate for each cell of the range. Here they give a single value, and a sum or a
// count of it would be wrong without anybody noticing.

import { passSignals } from "../../formula/calculation-signals";
import { argumentText } from "../../formula/formula-text";
import { argumentTree } from "../../formula/formula-tree";
import type { FormulaAstNode, FunctionEngine } from "../../formula/types";

/** Whether an argument takes a whole range. It is counted from 0, and `last` is the last one. */
type RangePlace = (at: number, last: number) => boolean;

const rangePlaces: [functions: string, isPlace: RangePlace][] = [
  ["SUM AVERAGE MIN MAX COUNT COUNTA COUNTBLANK PRODUCT SUMPRODUCT MEDIAN", () => true],
  ["STDEV STDEV.S STDEV.P VAR VAR.S VAR.P CORREL SLOPE INTERCEPT GCD LCM", () => true],
  ["AND OR CONCAT TEXTJOIN IFERROR IFNA ROWS COLUMNS ISREF TYPE", () => true],
  ["ROW COLUMN ISFORMULA FORMULATEXT", () => true], // of the first cell
  ["IF CHOOSE SUBTOTAL NPV", (at) => at > 0],
  ["SWITCH", (at, last) => at > 0 && (at % 2 === 0 || at === last)], // the results
  ["INDEX OFFSET LARGE SMALL COUNTIF IRR MIRR", (at) => at === 0],
  ["MATCH XMATCH VLOOKUP HLOOKUP RANK.EQ", (at) => at === 1],
  ["XLOOKUP", (at) => at >= 1 && at <= 3],
  ["SUMIF AVERAGEIF", (at) => at !== 1],
  ["COUNTIFS", (at) => at % 2 === 0],
  ["SUMIFS AVERAGEIFS", (at) => at === 0 || at % 2 === 1],
];

const placesByFunction = new Map(
  rangePlaces.flatMap(([names, isPlace]) => names.split(" ").map((name) => [name, isPlace])),
);

/**
 * Refuses such an argument of a function that takes ranges. This is no worksheet error,
 * so IFERROR doesn't hide it.
 */
export function refuseEachCell(engine: FunctionEngine, text: string): void {
  if (hasLoneRange(engine, argumentTree(text), true))
    throw new Error("A range stands where one value belongs. Calculate with each cell beside it.");
}

/** Whether several cells stand where one value belongs. */
function hasLoneRange(engine: FunctionEngine, node: FormulaAstNode, takesRange: boolean): boolean {
  switch (node.kind) {
    case "range":
    case "name":
    case "structured":
      return !takesRange && isSeveralCells(engine, node);
    case "group":
      return hasLoneRange(engine, node.value, takesRange);
    case "unary":
      return hasLoneRange(engine, node.value, takesRange && node.operator === "+");
    case "binary":
      if (node.operator === ":") return !takesRange && isSeveralCells(engine, node);
      return hasLoneRange(engine, node.left, false) || hasLoneRange(engine, node.right, false);
    case "call": {
      const isPlace = placesByFunction.get(node.name);
      return node.args.some((arg, at, { length }) =>
        hasLoneRange(engine, arg, isPlace?.(at, length - 1) ?? false),
      );
    }
  }
  return false;
}

function isSeveralCells(engine: FunctionEngine, node: FormulaAstNode): boolean {
  try {
    const { start, end } = engine.referenceLocation(argumentText(node));
    return end.row > start.row || end.col > start.col;
  } catch (failure) {
    passSignals(failure);
    return false; // the name of a value, or a reference that fails by itself
  }
}
