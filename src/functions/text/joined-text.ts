// CONCAT, CONCATENATE and TEXTJOIN: the values of many arguments as one text.

import type { Argument, FormulaValue, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { longestWorksheetText, worksheetText } from "../../formula/values/worksheet-values";
import { listedValues } from "../arguments/operands";

type Joining = {
  delimiters: readonly string[]; // taken in turn, and again from the first
  ignoresEmpty: boolean;
  tooLong: "#VALUE!" | "#CALC!";
};

/** Arguments are evaluated as they are joined. Those behind the longest text never are. */
export function joinedText(
  engine: FunctionEngine,
  args: readonly Argument[],
  { delimiters, ignoresEmpty, tooLong }: Joining,
): string {
  let joined = "";
  let pieces = 0;
  for (const arg of args)
    for (const value of listedValues(engine, arg)) {
      engine.calculationBudget.charge();
      const text = worksheetText(value);
      if (ignoresEmpty && text === "") continue;
      const delimiter = pieces === 0 ? "" : delimiters[(pieces - 1) % delimiters.length]!;
      joined += delimiter + text;
      pieces++;
      if (joined.length > longestWorksheetText) failWith(tooLong);
    }
  return joined;
}

export function textJoin(engine: FunctionEngine, ...args: Argument[]): string {
  const [delimiter, flag, ...texts] = args;
  const delimiters = listedValues(engine, delimiter!).map(worksheetText);
  const ignoresEmpty = isSet(engine.evalArg(flag));
  return joinedText(engine, texts, { delimiters, ignoresEmpty, tooLong: "#CALC!" });
}

/** Of texts only "TRUE" is set. */
function isSet(flag: FormulaValue): boolean {
  return typeof flag === "string" ? flag.toUpperCase() === "TRUE" : Boolean(flag);
}
