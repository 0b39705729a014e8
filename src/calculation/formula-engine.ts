// The ground of every engine: evaluating the arguments of functions, and the few
// functions that formulas may call without having been accepted into a workbook.

import type { FormulaValue } from "../formula/types";
import { fallbackFunctions } from "./fallback-functions";

export abstract class FormulaEngine {
  abstract evaluateExpression(text: string): FormulaValue;

  /** An argument's value; the empty text for one that is absent or blank. */
  evalArg(text: string | undefined): FormulaValue {
    return text === undefined || text.trim() === "" ? "" : this.evaluateExpression(text);
  }

  /** The values of all arguments, with those of lists among them. */
  flattenArgs(texts: readonly string[]): FormulaValue[] {
    return texts.flatMap((text) => this.evalArg(text));
  }

  /** Gives worksheet errors as texts. */
  executeFunction(name: string, args: readonly string[]): FormulaValue {
    return fallbackFunctions.get(name)?.(this, args) ?? "#NAME?";
  }
}
