// The choices that a list validation offers in a cell. They are fixed, or come from
// cells, which a selection such as =IF(A1="Fruit",B1:B9,C1:C9) may choose.

import { cellName } from "../../formula/cell-address";
import { isSameName } from "../../formula/identifiers";
import type { FormulaValue, ScalarValue } from "../../formula/types";
import { formatCellValue } from "../formats/format-cell-value";
import type { ListValidation } from "../model/data-rules";
import type { WorkbookModel, WorksheetCell } from "../model/workbook-model";
import type { ValidationEvaluator } from "./entry-check";
import { formulaAt } from "./formula-rule";

const mostSelections = 16; // nested in each other
const mostSourceCells = 1000;
const longestChoice = 32767; // UTF-16 code units

/** `error` is empty when the list is available. */
type ListChoices = { items: string[]; error: string };

export function dependentListItems(
  rule: ListValidation,
  address: string,
  evaluate: ValidationEvaluator,
): ListChoices {
  const { formula } = rule;
  if (formula === undefined) return { items: rule.items ?? [], error: "" };
  try {
    const source = sourceOf({ ...rule, formula }, address, evaluate);
    const choices = choicesFrom(evaluate.referenceMatrix(source, address));
    return { items: choices.map(({ item }) => item), error: "" };
  } catch (error) {
    return { items: [], error: unavailable(error) };
  }
}

/** A choice as the list shows it: a date as its cell shows it, and not its number. */
export type OfferedChoice = {
  item: string;
  shown: string;
  /** What the cell holds from which the choice comes; of a formula, the result. */
  source?: WorksheetCell;
};

export function offeredChoices(
  rule: ListValidation,
  address: string,
  evaluate: ValidationEvaluator,
  model: WorkbookModel,
): { choices: OfferedChoice[]; error: string } {
  const { sheets, date1904 = false } = model;
  const { formula, items = [] } = rule;
  if (formula === undefined)
    return { choices: items.map((item) => ({ item, shown: item })), error: "" };
  try {
    const source = sourceOf({ ...rule, formula }, address, evaluate);
    const rows = evaluate.referenceMatrix(source, address);
    const { sheet: name, start } = evaluate.referenceLocation(source, address);
    const sheet = sheets.find((each) => isSameName(each.name, name));
    const choices = choicesFrom(rows).map(({ item, value, place }): OfferedChoice => {
      const [down, right] = rows.length > 1 ? [place, 0] : [0, place];
      if (typeof value === "string") return { item, shown: item, source: { value, type: "text" } };
      const { format } = sheet?.cells[cellName(start.row + down, start.col + right)] ?? {};
      return {
        item,
        shown: formatCellValue(value, format, { date1904 }),
        source: { value, ...(format && { format }) },
      };
    });
    return { choices, error: "" };
  } catch (error) {
    return { choices: [], error: unavailable(error) };
  }
}

const unavailable = (error: unknown) => `The allowed list is unavailable. ${advice(error)}`;

function advice(error: unknown): string {
  const message = error instanceof Error ? error.message : "";
  // The engine fails with error values, such as that of a name that doesn't exist.
  if (message.startsWith("#")) return "Check its range or defined name.";
  return message || "Check its source.";
}

/** The reference to the cells that the list comes from, as it stands for the address. */
function sourceOf(
  rule: { ref: string; formula: string },
  address: string,
  evaluate: ValidationEvaluator,
): string {
  return selectedSource(formulaAt(rule, address).replace(/^=/, ""), address, evaluate, 0);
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

/** `place` counts the cells of the source. */
type Choice = { item: string; value: ScalarValue; place: number };

function choicesFrom(rows: ScalarValue[][]): Choice[] {
  if (rows.length === 0 || (rows.length > 1 && rows.some((row) => row.length !== 1)))
    throw new Error("Choose one column or one row for the list.");
  const values = rows.flat();
  if (values.length > mostSourceCells) throw new Error("Use up to 1,000 source cells.");

  // The first spelling of a value stays.
  const choices = new Map<string, Choice>();
  for (const [place, value] of values.entries()) {
    const item = choiceText(value);
    const key = item.toLowerCase();
    if (item !== "" && !choices.has(key)) choices.set(key, { item, value, place });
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
