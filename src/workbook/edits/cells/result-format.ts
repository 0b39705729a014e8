// How a formula shows its result where the cell has no format: like the cells that it is made
// from. 30 days after a date are a date, and the sum of working hours are hours.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { addresses } from "../../../formula/cell-area";
import { calculatedTree } from "../../../formula/formula-tree";
import { isSameName } from "../../../formula/identifiers";
import { type Argument, isPlainReference, type ReferenceLocation } from "../../../formula/types";
import { isDateCode, isDayCode } from "../../formats/date-code";
import { dateCode, localSpelling } from "../../formats/local-spelling";
import { numberFormatCode } from "../../formats/number-format";
import type { WorkbookModel } from "../../model/workbook-model";

const general = "General";
const hours = "[h]:mm";

/** Where it stands. */
type Place = { model: WorkbookModel; sheetIndex: number; address: string };

export function resultCode({ model, sheetIndex, address }: Place, formula: string): string {
  const engine = createWorksheetEngine(model, model.sheets[sheetIndex]!.name);
  try {
    return codeOf(calculatedTree(formula), (reference, column) => {
      const { sheet, start, end } = engine.referenceLocation(reference, address);
      const col = column === undefined ? undefined : start.col + column;
      return shownIn(model, {
        sheet,
        start: { ...start, col: col ?? start.col },
        end: { ...end, col: col ?? end.col },
      });
    });
  } catch {
    return general; // the formula's own error tells why
  }
}

/** Of all columns, or of one that is counted from 0. */
type CodeOfCells = (reference: Argument, column?: number) => string;

function codeOf(node: Argument, cells: CodeOfCells): string {
  const first = (...nodes: readonly (Argument | undefined)[]) =>
    nodes.map((each) => (each ? codeOf(each, cells) : general)).find((code) => code !== general) ??
    general;
  if (isPlainReference(node)) return cells(node);
  if (node.kind === "group") return codeOf(node.value, cells);
  if (node.kind === "binary" && node.operator === "+") return first(node.left, node.right);
  if (node.kind === "binary" && node.operator === "-") {
    const [left, right] = [codeOf(node.left, cells), codeOf(node.right, cells)];
    if (!isDateCode(right)) return first(node.left, node.right);
    return isDayCode(right) ? general : isDayCode(left) ? left : hours;
  }
  if (node.kind !== "call") return general;
  const [one, two, three] = node.args;
  if (/^(SUM|AVERAGE|MIN|MAX|MEDIAN|SUMIFS|AVERAGEIFS|INDEX)$/.test(node.name)) return first(one);
  if (/^(SUMIF|AVERAGEIF)$/.test(node.name)) return first(three ?? one);
  if (node.name === "IF") return first(two, three);
  if (node.name === "VLOOKUP" && three?.kind === "number") return cells(two!, three.value - 1);
  return /^(DATE|TODAY)$/.test(node.name) ? dateCode(localSpelling) : general;
}

/** The format of the first cell that has one. */
function shownIn({ sheets }: WorkbookModel, area: ReferenceLocation): string {
  const { cells } = sheets.find(({ name }) => isSameName(name, area.sheet))!;
  for (const address of addresses(area)) {
    const code = numberFormatCode(cells[address]?.format);
    if (code !== general) return code;
  }
  return general;
}
