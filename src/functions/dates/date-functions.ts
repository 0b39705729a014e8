// DATE and its parts, TODAY and NOW.

import type { Argument, FunctionEngine } from "../../formula/types";
import { worksheetCoerceNumber } from "../../formula/values/worksheet-values";
import { worksheetNumberArgument, worksheetScalarValue } from "../arguments/operands";
import { functionFamily, type FunctionTraits } from "../function-family";
import {
  dateSerial,
  isIsoDate,
  momentSerial,
  serialDateParts,
  type DateParts,
} from "./date-serials";

type DateFunction = FunctionTraits & {
  compute: (engine: FunctionEngine, ...args: Argument[]) => number;
};

const dateFunctions = new Map<string, DateFunction>([
  ["DATE", { takes: 3, compute: date }],
  ["YEAR", { takes: 1, compute: (engine, argument) => partsOf(engine, argument!).year }],
  ["MONTH", { takes: 1, compute: (engine, argument) => partsOf(engine, argument!).month }],
  ["DAY", { takes: 1, compute: (engine, argument) => partsOf(engine, argument!).day }],
  ["TODAY", { takes: 0, compute: (engine) => Math.floor(now(engine)), isVolatile: true }],
  ["NOW", { takes: 0, compute: now, isVolatile: true }],
]);

export const worksheetDateFunction = functionFamily(dateFunctions, ({ compute }, engine, args) =>
  compute(engine, ...args),
);

function date(engine: FunctionEngine, ...args: Argument[]): number {
  const [year, month, day] = args.map((argument) => worksheetNumberArgument(engine, argument));
  return dateSerial(year!, month!, day!, engine.date1904);
}

function partsOf(engine: FunctionEngine, argument: Argument): DateParts {
  const value = worksheetScalarValue(engine, argument);
  return serialDateParts(isIsoDate(value) ? value : worksheetCoerceNumber(value), engine.date1904);
}

function now(engine: FunctionEngine): number {
  return momentSerial(new Date(), engine.date1904);
}
