// DATE and its parts, TODAY and NOW.

import type { FunctionEngine, FunctionFamily } from "../formula/types";
import {
  dateSerial,
  isIsoDate,
  momentSerial,
  serialDateParts,
  type DateParts,
} from "./date-serials";
import { worksheetNumberArgument, worksheetScalarValue } from "./operands";
import { failWith } from "./worksheet-errors";
import { worksheetCoerceNumber } from "./worksheet-values";

type DateFunction = {
  takes: number; // arguments
  compute: (engine: FunctionEngine, ...args: string[]) => number;
};

const dateFunctions = new Map<string, DateFunction>([
  ["DATE", { takes: 3, compute: date }],
  ["YEAR", { takes: 1, compute: (engine, text) => partsOf(engine, text!).year }],
  ["MONTH", { takes: 1, compute: (engine, text) => partsOf(engine, text!).month }],
  ["DAY", { takes: 1, compute: (engine, text) => partsOf(engine, text!).day }],
  ["TODAY", { takes: 0, compute: (engine) => Math.floor(now(engine)) }],
  ["NOW", { takes: 0, compute: now }],
]);

export const worksheetDateFunction: FunctionFamily = (engine, name, args) => {
  const known = dateFunctions.get(name);
  if (!known) return { handled: false };
  if (args.length !== known.takes) failWith("#VALUE!");
  return { handled: true, value: known.compute(engine, ...args) };
};

function date(engine: FunctionEngine, ...args: string[]): number {
  const [year, month, day] = args.map((text) => worksheetNumberArgument(engine, text));
  return dateSerial(year!, month!, day!, engine.date1904);
}

function partsOf(engine: FunctionEngine, text: string): DateParts {
  const value = worksheetScalarValue(engine, text);
  return serialDateParts(isIsoDate(value) ? value : worksheetCoerceNumber(value), engine.date1904);
}

function now(engine: FunctionEngine): number {
  return momentSerial(new Date(), engine.date1904);
}
