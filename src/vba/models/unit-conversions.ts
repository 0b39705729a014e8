// The Application's conversions between units of length. A point is 1/72 inch.

import { coerceNumeric } from "../runtime/values/conversions";
import { VbaError } from "../runtime/values/failures";
import { doubleNumber, singleNumber } from "../runtime/values/numbers";
import type { VbaValue } from "../runtime/values/vba-value";

type Conversion = { factor: number; takes: string; documentsOnly?: true };

const conversions = new Map<string, Conversion>([
  ["inchestopoints", { factor: 72, takes: "inches" }],
  ["centimeterstopoints", { factor: 72 / 2.54, takes: "centimeters" }],
  ["pointstoinches", { factor: 1 / 72, takes: "points", documentsOnly: true }],
  ["pointstocentimeters", { factor: 2.54 / 72, takes: "points", documentsOnly: true }],
  ["millimeterstopoints", { factor: 72 / 25.4, takes: "millimeters", documentsOnly: true }],
  ["pointstomillimeters", { factor: 25.4 / 72, takes: "points", documentsOnly: true }],
  ["picastopoints", { factor: 12, takes: "picas", documentsOnly: true }],
  ["pointstopicas", { factor: 1 / 12, takes: "points", documentsOnly: true }],
  ["linestopoints", { factor: 12, takes: "lines", documentsOnly: true }],
  ["pointstolines", { factor: 1 / 12, takes: "points", documentsOnly: true }],
]);

export const officeUnitNames = [...conversions.keys()];

/** `word` tells whether the macro runs on a document; workbooks know two of them. */
export function officeUnitAvailable(name: string, word: boolean): boolean {
  const conversion = conversions.get(name);
  return conversion !== undefined && (word || !conversion.documentsOnly);
}

export function officeUnitArguments(name: string): readonly string[] {
  return [conversions.get(name)!.takes];
}

/** A Single in documents, a Double in workbooks. */
export function officeUnitValue(name: string, args: readonly VbaValue[], word: boolean): VbaValue {
  if (args.length !== 1) throw new VbaError(450);
  const { value } = coerceNumeric("double", args[0]);
  const converted = value * conversions.get(name)!.factor;
  return word ? singleNumber(converted) : doubleNumber(converted);
}
