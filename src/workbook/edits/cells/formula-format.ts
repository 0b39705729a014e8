// The number format that a cell without one gets when a formula is entered: a date for =TODAY(), and for
// =SUM(B2:B9) that of B2. It is given once, and stays like any that was chosen.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { cellName } from "../../../formula/cell-address";
import { calculatedTree } from "../../../formula/formula-tree";
import { type Argument, type BinaryOperator, isPlainReference } from "../../../formula/types";
import { isDateCode, isDayCode } from "../../formats/date-code";
import {
  formatFromCode,
  isPercentCode,
  isTruthCode,
  numberFormatCode,
} from "../../formats/number-format";
import type { NumberFormatCategory, WorkbookModel } from "../../model/workbook-model";
import { findWorksheet } from "../../names/find-name";
import type { ChangedCells } from "./with-cells";

type Code = string | undefined; // nothing for General

export function withFormulaFormats(
  model: WorkbookModel,
  sheetIndex: number,
  entered: ChangedCells,
): ChangedCells {
  const given = new Map(entered);
  const own = model.sheets[sheetIndex]!;
  const engine = createWorksheetEngine(model, own.name);
  for (const [address, cell] of entered) {
    const { formula, format } = cell ?? {};
    if (!formula || format?.numberFormat) continue;
    const codeIn = (reference: Argument) => {
      const { sheet: name, start } = engine.referenceLocation(reference, address);
      const [sheet, first] = [findWorksheet(model, name)!, cellName(start.row, start.col)];
      const source = (sheet === own && given.get(first)) || sheet.cells[first];
      const code = numberFormatCode(source?.format);
      return ["General", "@"].includes(code) || isTruthCode(code) ? undefined : code;
    };
    const code = attempt(() => resultCode(calculatedTree(formula), codeIn));
    if (code) given.set(address, { ...cell, format: { ...format, ...formatFromCode(code) } });
  }
  return given;
}

/** Nothing for half a formula, and for a name that stands for no cells. */
function attempt(find: () => Code): Code {
  try {
    return find();
  } catch {
    return undefined;
  }
}

function resultCode(node: Argument, codeIn: (cells: Argument) => Code): Code {
  const codeOf = (part: Argument) => resultCode(part, codeIn);
  if (isPlainReference(node)) return attempt(() => codeIn(node));
  if (node.kind === "group") return codeOf(node.value);
  if (node.kind === "unary") return node.operator === "%" ? undefined : codeOf(node.value);
  if (node.kind === "binary")
    return combinedCode(node.operator, codeOf(node.left), codeOf(node.right));
  if (node.kind !== "call") return undefined;
  const moment = moments[node.name];
  if (moment) return numberFormatCode({ numberFormat: moment });
  const [from, to] = handedOn[node.name] ?? [0, 0];
  return node.args.slice(from, to).map(codeOf).find(Boolean);
}

function combinedCode(operator: BinaryOperator, left: Code, right: Code): Code {
  // Half a price is a price, but 24 times 8:00 is no time.
  const amount = (code: Code) =>
    code && !isDateCode(code) && !isPercentCode(code) ? code : undefined;
  if (operator === "*") return amount(left) ?? amount(right);
  if (operator === "/") return amount(right) ? undefined : amount(left);
  if (operator === "-" && left && right && isDayCode(left) && isDayCode(right)) return undefined;
  return operator === "+" || operator === "-" ? (left ?? right) : undefined;
}

const moments: Partial<Record<string, NumberFormatCategory>> = {
  ...{ DATE: "date", TODAY: "date", NOW: "datetime" },
};

/** Which arguments a function gives back or adds up: from one on, and before another. */
const handedOn: Partial<Record<string, [from: number, to?: number]>> = {
  ...{ SUM: [0], AVERAGE: [0], MEDIAN: [0], MIN: [0], MAX: [0], IFERROR: [0], IFNA: [0] },
  ...{ IF: [1], CHOOSE: [1], SUMIF: [2], AVERAGEIF: [2], SUMIFS: [0, 1], AVERAGEIFS: [0, 1] },
  ...{ ROUND: [0, 1], ROUNDUP: [0, 1], ROUNDDOWN: [0, 1], CEILING: [0, 1], FLOOR: [0, 1] },
  ...{ ABS: [0, 1], INT: [0, 1], TRUNC: [0, 1], SMALL: [0, 1], LARGE: [0, 1], XLOOKUP: [2, 3] },
};
