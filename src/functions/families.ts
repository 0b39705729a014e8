// The families of worksheet functions in the order in which the calculation asks
// them: where two know a name, the earlier one computes it. A family is a line.

import type { FunctionFamily } from "../formula/types";
import { worksheetAddressFunction } from "./address-function";
import { aggregateFunction } from "./aggregate-functions";
import { boundedMathFunction } from "./bounded-math-functions";
import { constantFunction } from "./constant-functions";
import { worksheetCriteriaFunction } from "./criteria-functions";
import { worksheetDateFunction } from "./date-functions";
import { elementaryFunction } from "./elementary-functions";
import { extendedFunction } from "./extended-functions";
import { indexFunction } from "./index-function";
import { worksheetInformationFunction } from "./information-functions";
import { worksheetLogicalFunction } from "./logical-functions";
import { lookupReference } from "./lookup-reference";
import { matchFunction } from "./match-function";
import { worksheetMathFunction } from "./math-functions";
import { worksheetOffsetFunction } from "./offset-function";
import { worksheetReferenceFunction } from "./reference-functions";
import { worksheetStatisticsFunction } from "./statistics-functions";
import { worksheetSubtotalFunction } from "./subtotal-function";
import { worksheetTextFunction } from "./text-functions";
import { worksheetScalarFormatFunction } from "./value-text-functions";
import { worksheetFinancialFunction } from "./worksheet-financial";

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
