// Functions that tell what an argument is. They know a blank cell from an empty text
// and a range from a single cell, and an error is an answer like others.

import { passSignals } from "../../formula/calculation-signals";
import { Refusal, refuse, severalValues } from "../../formula/refusal";
import type { Argument, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { isBlankValue } from "../../formula/values/worksheet-values";
import { argumentItems, worksheetScalarOperand } from "../arguments/operands";
import { functionFamily } from "../function-family";

type Content = "number" | "text" | "boolean" | "error" | "blank" | "several values";

type InformationFunction = {
  takes: 1;
  compute: (engine: FunctionEngine, argument: Argument) => boolean | number;
};

const informationFunctions = new Map<string, InformationFunction>([
  ["ISBLANK", { takes: 1, compute: test("blank") }],
  ["ISNUMBER", { takes: 1, compute: test("number") }],
  ["ISTEXT", { takes: 1, compute: test("text") }],
  ["ISLOGICAL", { takes: 1, compute: test("boolean") }],
  ["ISNONTEXT", { takes: 1, compute: isNoText }],
  ["ISREF", { takes: 1, compute: isReference }],
  ["ERROR.TYPE", { takes: 1, compute: errorType }],
  ["TYPE", { takes: 1, compute: typeCode }],
]);

export const worksheetInformationFunction = functionFamily(
  informationFunctions,
  ({ compute }, engine, args) => compute(engine, args[0]!),
);

const typeCodes: Record<Content, number> = {
  number: 1,
  blank: 1,
  text: 2,
  boolean: 4,
  error: 16,
  "several values": 64,
};

const errorTypes = new Map([
  ["#NULL!", 1],
  ["#DIV/0!", 2],
  ["#VALUE!", 3],
  ["#REF!", 4],
  ["#NAME?", 5],
  ["#NUM!", 6],
  ["#N/A", 7],
  ["#GETTING_DATA", 8],
  ["#CALC!", 14],
]);

function contentOf(engine: FunctionEngine, argument: Argument): Content {
  const items = argumentItems(engine, argument);
  if (items.length !== 1) return "several values";
  const { error, blank, value } = items[0]!;
  if (error) return "error";
  if (blank || isBlankValue(value)) return "blank";
  if (typeof value === "object") return "several values";
  return typeof value === "string" ? "text" : typeof value === "number" ? "number" : "boolean";
}

/** A range is none of these. Within a list, other programs answer for each of its cells. */
function test(wanted: Content): InformationFunction["compute"] {
  return (engine, argument) => {
    const content = contentOf(engine, argument);
    if (content === "several values" && engine.isWithinList) refuse(severalValues);
    return content === wanted;
  };
}

function isNoText(engine: FunctionEngine, argument: Argument): boolean {
  const { value, blank } = worksheetScalarOperand(engine, argument);
  return blank || typeof value !== "string";
}

function isReference(engine: FunctionEngine, argument: Argument): boolean {
  try {
    engine.referenceLocation(argument);
    return true;
  } catch (failure) {
    if (!(failure instanceof Refusal)) passSignals(failure);
    return false;
  }
}

function typeCode(engine: FunctionEngine, argument: Argument): number {
  return engine.asList(() => typeCodes[contentOf(engine, argument)]);
}

function errorType(engine: FunctionEngine, argument: Argument): number {
  const { error } = worksheetScalarOperand(engine, argument);
  return errorTypes.get(error ?? "") ?? failWith("#N/A");
}
