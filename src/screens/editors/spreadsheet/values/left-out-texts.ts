// Amounts and dates that are texts, which sums leave out: what to say of such a cell, and of a
// formula that adds up others.

import { isPlainReference, type Argument, type WorkbookEngine } from "../../../../formula/types";
import { addresses } from "../../../../formula/cell-area";
import { calculatedTree } from "../../../../formula/formula-tree";
import { isSameName } from "../../../../formula/identifiers";
import { worksheetNumberText } from "../../../../formula/values/worksheet-values";
import { aggregateFunction } from "../../../../functions/numbers/aggregate-functions";
import { worksheetStatisticsFunction } from "../../../../functions/numbers/statistics-functions";
import { sheetPrefix } from "../../../../functions/lookup/address-function";
import { type WrittenValue, writtenValue } from "../../../../functions/text/written-values";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../../workbook/model/workbook-model";

/** Empty for texts that are no amounts. */
export function textAmountReason(text: string): string {
  const written = writtenValue(text);
  return written ? `This is text, which sums leave out. Type ${asTyped(written)}.` : "";
}

function asTyped(written: WrittenValue): string {
  switch (written.kind) {
    case "amount":
      return `${worksheetNumberText(written.number)} instead`;
    case "time":
      return `${worksheetNumberText(written.hours)} for the hours`;
    case "date":
      return `=DATE(${written.year},${written.month},${written.day}) and choose the format Date`;
    case "unclear date":
      return "the date as in =DATE(2024,12,31) and choose the format Date";
  }
}

type CallNode = Extract<Argument, { kind: "call" }>;

type Place = { model: WorkbookModel; sheet: WorksheetModel };

const mostNamed = 3; // cells

/** Empty for a formula that leaves no amount out. */
export function leftOutReason(
  place: Place,
  engine: WorkbookEngine,
  formula: string,
  address: string,
): string {
  const cells = new Set<string>();
  for (const reference of addedReferences(calculatedTree(formula)))
    for (const cell of textAmounts(place, engine, reference, address)) cells.add(cell);
  if (cells.size === 0) return "";
  const named = [...cells].slice(0, mostNamed);
  const others = cells.size - named.length;
  const all = others > 0 ? `${named.join(", ")} and ${others} more` : joined(named);
  return cells.size === 1
    ? `${all} is text, and this formula leaves it out.`
    : `${all} are texts, and this formula leaves them out.`;
}

const joined = (names: readonly string[]) => names.join(", ").replace(/, ([^,]*)$/, " and $1");

const addingFunctions = new Set([
  ...aggregateFunction.keys(),
  ...worksheetStatisticsFunction.keys(),
  ...["SUBTOTAL", "NPV", "IRR"],
]);
for (const name of ["COUNTA", "COUNTBLANK"]) addingFunctions.delete(name);

/** Where the conditions begin among the arguments of a function, and where its numbers stand. */
const conditionalFunctions = new Map<string, { conditions: number; numbers?: number }>([
  ["COUNTIF", { conditions: 0 }],
  ["COUNTIFS", { conditions: 0 }],
  ["SUMIF", { conditions: 0, numbers: 2 }],
  ["AVERAGEIF", { conditions: 0, numbers: 2 }],
  ["SUMIFS", { conditions: 1, numbers: 0 }],
  ["AVERAGEIFS", { conditions: 1, numbers: 0 }],
]);

/** The references whose texts a formula leaves out. */
function addedReferences(root: Argument): Argument[] {
  const found: Argument[] = [];
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop())
    switch (node.kind) {
      case "call":
        found.push(...numberArguments(node).filter(isPlainReference));
        waiting.push(...node.args);
        break;
      case "group":
      case "unary":
        waiting.push(node.value);
        break;
      case "binary":
        waiting.push(node.left, node.right);
    }
  return found;
}

function numberArguments({ name, args }: CallNode): readonly Argument[] {
  if (addingFunctions.has(name)) return args;
  const { conditions, numbers } = conditionalFunctions.get(name) ?? {};
  if (conditions === undefined) return [];
  // Only numbers are above or below a limit.
  const ordered = args.filter(
    (_, at) => at >= conditions && (at - conditions) % 2 === 0 && isLimit(args[at + 1]),
  );
  return numbers === undefined ? ordered : [...ordered, args[numbers] ?? args[0]!];
}

/** Such as ">5", or "<"&B1. */
function isLimit(condition: Argument | undefined): boolean {
  let node = condition;
  while (node?.kind === "binary") node = node.left;
  return node?.kind === "string" && /^[<>](?!>)/.test(node.value);
}

function textAmounts(
  { model, sheet: own }: Place,
  engine: WorkbookEngine,
  reference: Argument,
  from: string,
): string[] {
  const area = locationOf(engine, reference, from);
  const sheet = area && model.sheets.find(({ name }) => isSameName(name, area.sheet));
  if (!sheet) return [];
  const prefix = sheet === own ? "" : sheetPrefix(sheet.name);
  const found: string[] = [];
  for (const address of addresses(area)) {
    const cell = sheet.cells[address];
    const text = cell && cellText(cell, engine.forSheet(sheet.name), address);
    if (text && writtenValue(text)) found.push(prefix + address);
  }
  return found;
}

/** None for a reference that leads nowhere, of which the formula's own error tells. */
function locationOf(engine: WorkbookEngine, reference: Argument, from: string) {
  try {
    return engine.referenceLocation(reference, from);
  } catch {
    return undefined;
  }
}

function cellText(cell: WorksheetCell, engine: WorkbookEngine, address: string) {
  const value = cell.formula ? engine.evaluateForDisplay(cell.formula, address) : cell.value;
  const isText = cell.formula || cell.type === undefined || cell.type === "text";
  return isText && typeof value === "string" ? value : undefined;
}
