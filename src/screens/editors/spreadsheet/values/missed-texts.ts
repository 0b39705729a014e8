// Which texts a formula passes over, though they stand for numbers: among those that it adds up, where its
// conditions ask for such a number or date, and where it calculates with one cell, rounds or compares it.

import { areaOf, readableTree } from "../../../../calculation/areas-read";
import { isBlankCell } from "../../../../calculation/cell-content";
import { cellName } from "../../../../formula/cell-address";
import { rangeSize } from "../../../../formula/cell-area";
import { isSameName } from "../../../../formula/identifiers";
import { nodesOf } from "../../../../formula/tree-nodes";
import {
  type Argument,
  type CellList,
  isPlainReference,
  type WorksheetEngine,
} from "../../../../formula/types";
import { sheetPrefix } from "../../../../functions/lookup/address-function";
import { worksheetFinancialFunction } from "../../../../functions/money/worksheet-financial";
import { criterion } from "../../../../functions/numbers/criterion";
import { elementaryFunction } from "../../../../functions/numbers/elementary-functions";
import { worksheetMathFunction } from "../../../../functions/numbers/math-functions";
import { type Total, totalsIn } from "../../../../workbook/analysis/totals-in-formula";
import type { WorksheetModel } from "../../../../workbook/model/workbook-model";
import { type EnteredText, enteredTexts, missing } from "./entered-texts";
import type { SheetValues } from "./sheet-values";

/** One sentence on the formula in this cell; mostly the empty text. */
export function remarkOnTexts(
  values: Pick<SheetValues, "model" | "sheet">,
  engine: WorksheetEngine,
  address: string,
): string {
  const amountsIn = (cells: Argument) => textsOf(values, engine, address, cells);
  const textsIn = (cells: Argument) =>
    new Map([...amountsIn(cells)].filter(([, { hasUnit }]) => !hasUnit));
  const { formula } = values.sheet.cells[address] ?? {};
  const inTotals = totalsIn(formula).flatMap((total) =>
    total.conditions.length > 0
      ? missedLines(engine, total, textsIn)
      : total.numbers.flatMap((cells) => [...amountsIn(cells).values()]),
  );
  return missing([...inTotals, ...misreadOperands(formula, textsIn)], "this formula");
}

/** Whoever wrote the text 1.250, formulas make 1.25 of it, and all numbers are smaller than any text. */
function misreadOperands(formula = "", textsIn: (cells: Argument) => Texts): EnteredText[] {
  const tree = readableTree(formula);
  return [...(tree ? nodesOf(tree) : [])].flatMap((node) => {
    const { operands, reading } = readAsNumbers(node);
    return operands
      .filter(isPlainReference)
      .flatMap((cell) => [...textsIn(cell).values()])
      .filter((text) => !reading || text[reading] !== text.number);
  });
}

type Operands = {
  operands: readonly Argument[];
  reading?: "inOperators" | "inFunctions"; // absent where a text isn't read as a number
};

/** Those parts of a node that it takes for numbers, and how it reads texts among them. */
function readAsNumbers(node: Argument): Operands {
  if (node.kind === "unary") return { operands: [node.value], reading: "inOperators" };
  if (node.kind === "call") {
    const { name, args: operands } = node;
    if (worksheetFinancialFunction.has(name)) return { operands, reading: "inOperators" };
    const isMath = worksheetMathFunction.has(name) || elementaryFunction.has(name);
    return isMath ? { operands, reading: "inFunctions" } : { operands: [] };
  }
  if (node.kind !== "binary" || !/^([-+*/^]|[<>]=?)$/.test(node.operator)) return { operands: [] };
  const operands = [node.left, node.right];
  if (operands.some(({ kind }) => kind === "string")) return { operands: [] }; // A1>"" asks for texts
  return /[<>]/.test(node.operator) ? { operands } : { operands, reading: "inOperators" };
}

/** By their places among the cells, row by row, and named as the formula would name them. */
type Texts = ReadonlyMap<number, EnteredText>;

function textsOf(
  { model, sheet: own }: Pick<SheetValues, "model" | "sheet">,
  engine: WorksheetEngine,
  address: string,
  cells: Argument,
): Texts {
  const area = areaOf(engine, address, cells);
  if (!area) return new Map();
  const sheet = model.sheets.find(({ name }) => isSameName(name, area.sheet))!;
  const prefix = sheet === own ? "" : sheetPrefix(sheet.name);
  const { columns } = rangeSize(area);
  const texts = enteredTexts({ model, sheet }, area, { areAddedUp: true });
  return new Map(
    texts
      .filter((text) => !isHeading(sheet, text))
      .map((text) => [
        (text.row - area.start.row) * columns + text.col - area.start.col,
        { ...text, address: prefix + text.address },
      ]),
  );
}

/** A year, a day or 1 kg may be one, and many select it with their numbers. */
function isHeading({ cells }: WorksheetModel, text: EnteredText): boolean {
  const { address, row, col, hasUnit } = text;
  const [above, below] = [row - 1, row + 1].map((row) => cells[cellName(row, col)]);
  const isOnTop = isBlankCell(above) && !isBlankCell(below) && below!.type !== "text";
  return isOnTop && (hasUnit || yearOrDay.test(String(cells[address]!.value)));
}

const yearOrDay = /^\d{4}$|^\d{1,4}([./-])\d\d?\1\d{1,4}$/;

/** In the lines that would meet all conditions if the texts in them were numbers. */
function missedLines(
  engine: WorksheetEngine,
  { numbers, conditions }: Total,
  textsIn: (cells: Argument) => Texts,
): EnteredText[] {
  const columns = [
    ...conditions.map(({ cells, wanted }) => ({
      ...{ cells, texts: textsIn(cells) },
      testFor: (list: CellList) => criterion(engine, list, wanted).matches,
    })),
    ...numbers.map((cells) => ({ cells, texts: textsIn(cells), testFor: isNumberIn })),
  ];
  const lines = new Set(columns.flatMap(({ texts }) => [...texts.keys()]));
  if (lines.size === 0) return [];
  try {
    const missed = columns.map(({ cells, texts, testFor }) => {
      const isSeen = testFor(engine.referenceData(cells).list);
      const isMeant = testFor(listOf([...texts.values()]));
      const meant = new Map([...texts].filter((_, at) => isMeant(at)));
      return (line: number) => (isSeen(line) ? [] : (meant.get(line) ?? null));
    });
    return [...lines].flatMap((line) => {
      const texts = missed.flatMap((missedIn) => missedIn(line));
      return texts.every((text) => text !== null) ? texts : [];
    });
  } catch {
    return []; // its own error tells why
  }
}

const isNumberIn =
  ({ items }: CellList) =>
  (place: number) =>
    typeof items[place]?.value === "number";

function listOf(texts: readonly EnteredText[]): CellList {
  const items = texts.map(({ number }) => ({ value: number, blank: false, reference: true }));
  return { items, count: items.length };
}
