// The number format that a cell without one gets with a formula that gives a day or a time, which nobody
// would know in 46387. It is given once, when the formula is entered, and stays like any that was chosen.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { cellName } from "../../../formula/cell-address";
import { calculatedTree } from "../../../formula/formula-tree";
import { type Argument, isPlainReference } from "../../../formula/types";
import { isDateCode, isDayCode } from "../../formats/date-code";
import { formatFromCode, numberFormatCode } from "../../formats/number-format";
import type { NumberFormatCategory, WorkbookModel } from "../../model/workbook-model";
import { findWorksheet } from "../../names/find-name";
import type { ChangedCells } from "./with-cells";

type Code = string | undefined; // nothing where it gives another number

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
      return isDateCode(code) ? code : undefined;
    };
    const code = attempt(() => momentCode(calculatedTree(formula), codeIn));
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

function momentCode(node: Argument, codeIn: (cells: Argument) => Code): Code {
  const codeOf = (part: Argument) => momentCode(part, codeIn);
  if (isPlainReference(node)) return attempt(() => codeIn(node));
  if (node.kind === "group") return codeOf(node.value);
  if (node.kind === "binary" && /^[-+]$/.test(node.operator)) {
    const [left, right] = [codeOf(node.left), codeOf(node.right)];
    if (right && isDayCode(right)) return node.operator === "-" ? undefined : right;
    return node.operator === "-" && right ? totalCode(left ?? right) : (left ?? right);
  }
  if (node.kind !== "call") return undefined;
  const moment = moments[node.name];
  if (moment) return numberFormatCode({ numberFormat: moment });
  if (!handingOn.has(node.name)) return undefined;
  const parts = node.args.slice(node.name === "IF" ? 1 : 0);
  const codes = parts.filter(({ kind }) => kind !== "string" && kind !== "number").map(codeOf);
  if (!codes.every(Boolean)) return undefined;
  return node.name === "SUM" ? totalCode(codes[0]) : codes[0];
}

/** Eight hours are no 8:00 AM, and go on behind 24:00. */
function totalCode(code: Code): Code {
  if (!code || isDayCode(code)) return code;
  const time = /h:mm(:ss)?/i.exec(code);
  return time ? `[h]:mm${time[1] ?? ""}` : code;
}

const moments: Partial<Record<string, NumberFormatCategory>> = {
  ...{ DATE: "date", TODAY: "date", NOW: "datetime" },
};

/** They give one of their arguments, or what these are together. */
const handingOn = new Set(["SUM", "AVERAGE", "MIN", "MAX", "IF", "IFERROR"]);
