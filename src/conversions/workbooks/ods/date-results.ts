// LibreOffice shows what comes of dates as a date, where the cell has no format of its own. The
// file holds a plain number then, so the formula has to tell: =TODAY() and =A1+7 are dates,
// and =A2-A1 is a number of days. Where the file also has the text that the cell shows, a plain
// number in it is one.

import { cellName, type CellPosition } from "../../../formula/cell-address";
import { checkedTree } from "../../../functions/formula-policy";
import { nameKey } from "../../../formula/identifiers";
import type { FormulaAstNode } from "../../../formula/types";
import { isDateCode } from "../../../workbook/formats/date-code";
import type { GridCell, GridSheet } from "../grid-workbook";

export const dateCodes = { day: "m/d/yy", moment: "m/d/yy h:mm", time: "h:mm:ss" };

/** Gives such cells their format. */
export function formatDateResults(sheets: readonly GridSheet[]): void {
  const reader = new ResultFormats(sheets);
  for (const sheet of sheets)
    for (const cell of sheet.cells.values()) {
      const code = reader.ofCell(cell, sheet);
      // No date begins with day 0: another part of the formula gave that.
      if (code && !cell.formatCode && (hasTimeAlone(code) || Number(cell.value) >= 1))
        cell.formatCode = code;
    }
}

const ownFormats = new Map([
  ["TODAY", dateCodes.day],
  ["DATE", dateCodes.day],
  ["NOW", dateCodes.moment],
  ["TIME", dateCodes.time],
]);

/** They give one of their arguments, or something in between. */
const handingOn = new Set("SUM MAX MIN AVERAGE IF IFERROR INDEX CHOOSE".split(" "));

const deepest = 2_000; // parts of formulas, also of those that read each other

class ResultFormats {
  readonly #sheets: ReadonlyMap<string, GridSheet>;
  readonly #codes = new Map<GridCell, string | undefined>();
  #depth = 0;

  constructor(sheets: readonly GridSheet[]) {
    this.#sheets = new Map(sheets.map((sheet) => [nameKey(sheet.name), sheet]));
  }

  /** The format code of a date or time, or nothing. */
  ofCell(cell: GridCell, sheet: GridSheet): string | undefined {
    if (cell.type !== "number") return undefined;
    if (cell.formatCode) return isDateCode(cell.formatCode) ? cell.formatCode : undefined;
    if (cell.showsNumber) return undefined;
    if (!cell.formula || this.#codes.has(cell)) return this.#codes.get(cell);
    this.#codes.set(cell, undefined); // for formulas that lead back here
    const code = this.#of(parsed(cell.formula), sheet);
    this.#codes.set(cell, code);
    return code;
  }

  #of(node: FormulaAstNode, sheet: GridSheet): string | undefined {
    if (this.#depth === deepest) return undefined;
    this.#depth += 1;
    const code = this.#ofPart(node, sheet);
    this.#depth -= 1;
    return code;
  }

  #ofPart(node: FormulaAstNode, sheet: GridSheet): string | undefined {
    switch (node.kind) {
      case "cell":
      case "range": {
        const from = node.sheet ? this.#sheets.get(nameKey(node.sheet)) : sheet;
        const codeAt = ({ row, col }: CellPosition) => {
          const cell = from?.cells.get(cellName(row, col));
          return cell && { code: this.ofCell(cell, from!) };
        };
        if (node.kind === "cell") return codeAt(node.point)?.code;
        // A table that begins with a column of dates may give anything.
        const last = codeAt(node.last);
        return last && !last.code ? undefined : codeAt(node.first)?.code;
      }
      case "call": {
        const name = node.name.toUpperCase();
        if (!handingOn.has(name)) return ownFormats.get(name);
        const given = name === "IF" || name === "CHOOSE" ? node.args.slice(1) : node.args;
        for (const argument of given) {
          const code = this.#of(argument, sheet);
          if (code) return code;
        }
        return undefined;
      }
      case "group":
        return this.#of(node.value, sheet);
      case "binary":
        if (node.operator !== "+" && node.operator !== "-") return undefined;
        return combined(node.operator, this.#of(node.left, sheet), this.#of(node.right, sheet));
      default:
        return undefined;
    }
  }
}

function combined(operator: "+" | "-", left?: string, right?: string): string | undefined {
  if (!left || !right) return operator === "+" ? (left ?? right) : left;
  if (hasTimeAlone(left) && hasTimeAlone(right)) return left;
  return operator === "+" || hasTimeAlone(right) ? dateCodes.moment : undefined;
}

function hasTimeAlone(code: string): boolean {
  return !/[dy]/i.test(code);
}

function parsed(formula: string): FormulaAstNode {
  try {
    return checkedTree(formula);
  } catch {
    return { kind: "missing" };
  }
}
