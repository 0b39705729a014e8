// The choices that a list validation offers in a cell. They are fixed, or come from
// cells, which a selection such as =IF(A1="Fruit",B1:B9,C1:C9) may choose.

import type { FormulaValue } from "../../formula/types";
import type { ListValidation } from "../model/data-rules";
import type { ValidationEvaluator } from "./entry-check";
import { formulaAt } from "./formula-rule";

const mostSelections = 16; // nested in each other
const mostSourceCells = 1000;
const longestChoice = 32767; // UTF-16 code units

/** `error` is empty when the list is available. */
export type ListChoices = { items: string[]; error: string };

export function dependentListItems(
  rule: ListValidation,
  address: string,
  evaluate: ValidationEvaluator,
): ListChoices {
  const { formula } = rule;
  if (formula === undefined) return { items: rule.items ?? [], error: "" };
  try {
    const source = formulaAt({ ref: rule.ref, formula }, address).replace(/^=/, "");
    return { items: choicesFrom(sourceRows(source, address, evaluate, 0)), error: "" };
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

function sourceRows(
  source: string,
  address: string,
  evaluate: ValidationEvaluator,
  depth: number,
): FormulaValue[][] {
  if (depth > mostSelections)
    throw new Error("Dependent lists can contain up to 16 nested IF selections.");
  const text = source.trim();
  const selection = /^IF\s*\((.*)\)$/is.exec(text);
  if (!selection) return evaluate.referenceMatrix(text, address);

  const choices = evaluate.parseArguments(selection[1]);
  if (choices.length !== 3 || choices.includes(""))
    throw new Error("A dependent-list IF needs a condition and two range choices.");
  const [condition, whenTrue, whenFalse] = choices;
  const answer = evaluate(`=IF(${condition},TRUE,FALSE)`, address);
  if (typeof answer !== "boolean") throw new Error("The list condition could not be calculated.");
  return sourceRows(answer ? whenTrue : whenFalse, address, evaluate, depth + 1);
}

function choicesFrom(rows: FormulaValue[][]): string[] {
  if (rows.length === 0 || (rows.length > 1 && rows.some((row) => row.length !== 1)))
    throw new Error("Choose one column or one row for the list.");
  const values = rows.flat();
  if (values.length > mostSourceCells) throw new Error("Use up to 1,000 source cells.");

  // The first spelling of a value stays.
  const choices = new Map<string, string>();
  for (const value of values) {
    const text = choiceText(value);
    const key = text.toLowerCase();
    if (text !== "" && !choices.has(key)) choices.set(key, text);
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

function choiceText(value: FormulaValue): string {
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  if (typeof value === "number" && Number.isFinite(value)) return String(value);
  if (typeof value !== "string") throw new Error("The source contains an invalid value.");
  if (calculationErrors.has(value)) throw new Error("The source contains a calculation error.");
  if (value.length > longestChoice || /[\0-\x08\x0b\x0c\x0e-\x1f]/.test(value))
    throw new Error("The source contains unsupported text.");
  return value;
}
