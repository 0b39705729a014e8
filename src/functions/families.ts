// All worksheet functions, by their upper-case names. A family is a line here.

import { worksheetDateFunction } from "./dates/date-functions";
import type { FunctionFamily } from "./function-family";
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

export const worksheetFunctions: FunctionFamily = new Map(
  functionFamilies.flatMap((family) => [...family]),
);

/** Those that a formula may call, sorted by code unit. */
export const zezavavFormulaNames: readonly string[] = Object.freeze(
  [...worksheetFunctions]
    .flatMap(([name, { isForMacrosAlone }]) => (isForMacrosAlone ? [] : [name]))
    .sort(),
);

/** The name must be upper-case and without "_XLFN.". */
export function isFormulaName(name: string): boolean {
  const known = worksheetFunctions.get(name);
  return known !== undefined && !known.isForMacrosAlone;
}
