// The choices that a list validation offers in a cell. They are fixed, or come from
// cells, which a selection such as =IF(A1="Fruit",B1:B9,C1:C9) may choose.

import { cellName } from "../../formula/cell-address";
import { isSameName } from "../../formula/identifiers";
import type { FormulaValue, ScalarValue } from "../../formula/types";
import type { TypedValue } from "../edits/cells/typed-value";
import { formatCellValue } from "../formats/format-cell-value";
import { isGeneral, numberFormatCode } from "../formats/number-format";
import type { ListValidation } from "../model/data-rules";
import type { WorkbookModel } from "../model/workbook-model";
import type { ValidationEvaluator } from "./entry-check";
import { formulaAt } from "./formula-rule";

const mostSelections = 16; // nested in each other
const mostSourceCells = 1000;
const longestChoice = 32767; // UTF-16 code units

/** `error` is empty when the list is available. */
export function dependentListItems(
  rule: ListValidation,
  address: string,
  evaluate: ValidationEvaluator,
): { items: string[]; error: string } {
  if (rule.formula === undefined) return { items: rule.items ?? [], error: "" };
  return fromSource(rule, address, evaluate, (choices) => choices.map(({ item }) => item));
}

/** A choice as the list shows it: a date as its cell shows it, and not its number. */
export type OfferedChoice = {
  item: string;
  shown: string;
  /** What is typed for it, or the value of the cell from which it comes. */
  entry: string | TypedValue;
};

export function offeredChoices(
  rule: ListValidation,
  address: string,
  evaluate: ValidationEvaluator,
  { sheets, date1904 = false }: WorkbookModel,
): { items: OfferedChoice[]; error: string } {
  if (rule.formula === undefined)
    return {
      items: (rule.items ?? []).map((item) => ({ item, shown: item, entry: item })),
      error: "",
    };
  return fromSource(rule, address, evaluate, (choices, source) => {
    const { sheet: name, start } = evaluate.referenceLocation(source, address);
    const cells = sheets.find((sheet) => isSameName(sheet.name, name))?.cells;
    return choices.map(({ item, value, down, right }): OfferedChoice => {
      if (typeof value === "string") return { item, shown: item, entry: `'${value}` };
      const { format } = cells?.[cellName(start.row + down, start.col + right)] ?? {};
      const shown = formatCellValue(value, format, { date1904 });
      const code = isGeneral(format) ? undefined : numberFormatCode(format);
      return { item, shown, entry: { value, ...(code && { code }) } };
    });
  });
}

type Choice = { item: string; value: ScalarValue; down: number; right: number };

/** `source` refers to the cells that the list comes from, as it stands for the address. */
function fromSource<Item>(
  { ref, formula = "" }: ListValidation,
  address: string,
  evaluate: ValidationEvaluator,
  itemsOf: (choices: Choice[], source: string) => Item[],
): { items: Item[]; error: string } {
  try {
    const text = formulaAt({ ref, formula }, address).replace(/^=/, "");
    const source = selectedSource(text, address, evaluate, 0);
    const choices = choicesFrom(evaluate.referenceMatrix(source, address));
    return { items: itemsOf(choices, source), error: "" };
  } catch (error) {
    return { items: [], error: `The allowed list is unavailable. ${advice(error)}` };
  }
}

function advice(error: unknown): string {
  const message = error instanceof Error ? error.message : "";
  // The engine fails with error values, such as that of a name that doesn't exist.
  if (message.startsWith("#")) return "Check its range or defined name.";
  return message || "Check its source.";
}

function selectedSource(
  source: string,
  address: string,
  evaluate: ValidationEvaluator,
  depth: number,
): string {
  if (depth > mostSelections)
    throw new Error("Dependent lists can contain up to 16 nested IF selections.");
  const text = source.trim();
  const selection = /^IF\s*\((.*)\)$/is.exec(text);
  if (!selection) return text;

  const choices = evaluate.parseArguments(selection[1]);
  if (choices.length !== 3 || choices.includes(""))
    throw new Error("A dependent-list IF needs a condition and two range choices.");
  const [condition, whenTrue, whenFalse] = choices;
  const answer = evaluate(`=IF(${condition},TRUE,FALSE)`, address);
  if (typeof answer !== "boolean") throw new Error("The list condition could not be calculated.");
  return selectedSource(answer ? whenTrue : whenFalse, address, evaluate, depth + 1);
}

function choicesFrom(rows: ScalarValue[][]): Choice[] {
  if (rows.length === 0 || (rows.length > 1 && rows.some((row) => row.length !== 1)))
    throw new Error("Choose one column or one row for the list.");
  const cells = rows.flatMap((row, down) => row.map((value, right) => ({ value, down, right })));
  if (cells.length > mostSourceCells) throw new Error("Use up to 1,000 source cells.");

  // The first spelling of a value stays.
  const choices = new Map<string, Choice>();
  for (const cell of cells) {
    const item = choiceText(cell.value);
    const key = item.toLowerCase();
    if (item !== "" && !choices.has(key)) choices.set(key, { item, ...cell });
  }
  if (choices.size === 0) throw new Error("The source list is empty.");
  return [...choices.values()];
}

const calculationErrors = new Set([
  "#REF!",
  "#DIV/0!",
  "#VALUE!",
  "#NAME?",
  "#N/A",
  "#NUM!",
  "#NULL!",
  "#CIRCULAR!",
  "#ERROR!",
]);

/** The text that stands for a value among the items. */
export function choiceText(value: FormulaValue): string {
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  if (typeof value === "number" && Number.isFinite(value)) return String(value);
  if (typeof value !== "string") throw new Error("The source contains an invalid value.");
  if (calculationErrors.has(value)) throw new Error("The source contains a calculation error.");
  if (value.length > longestChoice || /[\0-\x08\x0b\x0c\x0e-\x1f]/.test(value))
    throw new Error("The source contains unsupported text.");
  return value;
}
