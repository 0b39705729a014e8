// The families of worksheet functions in the order in which the calculation asks
// them: where two know a name, the earlier one computes it. A family is a line.

import type { FunctionFamily } from "../formula/types";
import { worksheetDateFunction } from "./dates/date-functions";
import { constantFunction } from "./logic/constant-functions";
import { extendedFunction } from "./logic/extended-functions";
import { worksheetInformationFunction } from "./logic/information-functions";
import { worksheetLogicalFunction } from "./logic/logical-functions";
import { worksheetAddressFunction } from "./lookup/address-function";
import { indexFunction } from "./lookup/index-function";
import { lookupReference } from "./lookup/lookup-reference";
import { matchFunction } from "./lookup/match-function";
import { worksheetOffsetFunction } from "./lookup/offset-function";
import { worksheetReferenceFunction } from "./lookup/reference-functions";
import { worksheetFinancialFunction } from "./money/worksheet-financial";
import { aggregateFunction } from "./numbers/aggregate-functions";
import { boundedMathFunction } from "./numbers/bounded-math-functions";
import { worksheetCriteriaFunction } from "./numbers/criteria-functions";
import { elementaryFunction } from "./numbers/elementary-functions";
import { worksheetMathFunction } from "./numbers/math-functions";
import { worksheetStatisticsFunction } from "./numbers/statistics-functions";
import { worksheetSubtotalFunction } from "./numbers/subtotal-function";
import { worksheetTextFunction } from "./text/text-functions";
import { worksheetScalarFormatFunction } from "./text/value-text-functions";

const functionFamilies: readonly FunctionFamily[] = [
  constantFunction,
  worksheetLogicalFunction,
  worksheetSubtotalFunction,
  aggregateFunction,
  boundedMathFunction,
  worksheetFinancialFunction,
  worksheetTextFunction,
  worksheetAddressFunction,
  worksheetOffsetFunction,
  worksheetReferenceFunction,
  worksheetInformationFunction,
  worksheetCriteriaFunction,
  worksheetStatisticsFunction,
  worksheetScalarFormatFunction,
  worksheetMathFunction,
  elementaryFunction,
  extendedFunction,
  indexFunction,
  lookupReference,
  matchFunction,
  worksheetDateFunction,
];

const answering = new Map<string, FunctionFamily>();

/** Computes a function with the first family that knows it. */
export const worksheetFunction: FunctionFamily = (engine, name, args) => {
  const known = answering.get(name);
  if (known) return known(engine, name, args);
  for (const family of functionFamilies) {
    const result = family(engine, name, args);
    if (!result.handled) continue;
    answering.set(name, family);
    return result;
  }
  return { handled: false };
};
