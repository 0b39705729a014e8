// VALUE and TEXT: the number that a text means, and the text that a cell would show.

import { passSignals } from "../../formula/calculation-signals";
import type { Argument, FormulaValue, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { worksheetCoerceNumber, worksheetText } from "../../formula/values/worksheet-values";
import { formatExcelCode } from "../../workbook/formats/format-excel-code";
import { outsideCalendar } from "../../workbook/formats/number-formatter";
import { longestFormatCode } from "../../workbook/formats/validate-number-format-code";
import { worksheetScalarValue } from "../arguments/operands";
import { functionFamily } from "../function-family";

type ConversionFunction = {
  takes: 1 | 2;
  compute: (engine: FunctionEngine, argument: Argument, format: Argument) => number | string;
};

const conversionFunctions = new Map<string, ConversionFunction>([
  ["VALUE", { takes: 1, compute: numberOf }],
  ["TEXT", { takes: 2, compute: formatted }],
]);

export const worksheetScalarFormatFunction = functionFamily(
  conversionFunctions,
  ({ compute }, engine, [argument, format]) => compute(engine, argument!, format!),
);

function numberOf(engine: FunctionEngine, argument: Argument): number {
  const value = worksheetScalarValue(engine, argument);
  return typeof value === "boolean" ? failWith("#VALUE!") : worksheetCoerceNumber(value);
}

function formatted(engine: FunctionEngine, argument: Argument, format: Argument): string {
  const value = worksheetScalarValue(engine, argument);
  const code = worksheetText(worksheetScalarValue(engine, format));
  const number = typeof value === "boolean" ? undefined : numberIn(value);
  const result = worksheetText(number === undefined ? value : shown(engine, number, code));
  engine.calculationBudget.charge(result.length, "text");
  return result;
}

function numberIn(value: FormulaValue): number | undefined {
  try {
    return worksheetCoerceNumber(value);
  } catch {
    return undefined; // an ordinary text stays as it is
  }
}

/** Fails with "#VALUE!" where a cell would show that it can't, or could not have this code. */
function shown(engine: FunctionEngine, number: number, code: string): string {
  if (code === "") return "";
  if (code.length > longestFormatCode) failWith("#VALUE!");
  let text: string;
  try {
    text = formatExcelCode(code, number, { date1904: engine.date1904 });
  } catch (failure) {
    passSignals(failure);
    return failWith("#VALUE!");
  }
  return text === outsideCalendar ? failWith("#VALUE!") : text;
}
