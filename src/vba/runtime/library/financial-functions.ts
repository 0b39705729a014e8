// Financial functions. Their formulas stand in `functions/money`.

import type { Argument } from "../../language/syntax-tree";
import {
  type FinancialArgument,
  financialNames,
  financialNumber,
  specs,
} from "../../../functions/money/vba-financial";
import { called, scalar } from "../evaluate/scalar";
import { evaluate } from "../evaluate/evaluate";
import { tick } from "../session-state";
import { coerceNumeric } from "../values/conversions";
import { VbaError } from "../values/failures";
import { doubleNumber } from "../values/numbers";
import { isVbaArray, type VbaValue } from "../values/vba-value";
import type { BuiltinTable, OwnCall, OwnFunction } from "./builtin-function";

export const financialFunctions: BuiltinTable = Object.fromEntries(
  financialNames.map((name) => [name, financialFunction(name)]),
);

function financialFunction(name: string): OwnFunction {
  const { takes, required } = specs.get(name)!;
  return {
    takes: `${takes.slice(0, required).join(" ")} ? ${takes.slice(required).join(" ")}`,
    evaluate: (call) => computed(name, takes, call),
  };
}

function computed(name: string, takes: readonly string[], call: OwnCall): VbaValue {
  const { session, frame, nodes } = call;
  const values = nodes.map((node) => {
    if (!node) return undefined;
    const value = called(session, evaluate(session, node, frame), frame);
    return isVbaArray(value) ? value : scalar(session, value, frame);
  });
  const charge = () => tick(session);
  const numbers = values.map((value, place): FinancialArgument => {
    charge();
    if (!nodes[place]) return undefined;
    return takes[place] === "valuearray" ? flows(value, charge) : double(value);
  });
  return doubleNumber(financialNumber(name, numbers, { charge }));
}

const double = (value: VbaValue) => coerceNumeric("double", value).value;

function flows(value: VbaValue, charge: () => void): number[] {
  if (!isVbaArray(value) || value.kind !== "double" || value.bounds?.length !== 1)
    throw new VbaError(13, "Pass a constructed, one-dimensional Double array.");
  return value.elements().map((element) => {
    charge();
    return double(element);
  });
}

/** Type and Values are names that the table has others for. */
export function financialNamedArguments(
  name: string,
  args: readonly Argument[],
): readonly Argument[] {
  const takes = specs.get(name)?.takes;
  if (!takes) return args;
  const otherNames: Readonly<Record<string, string>> = { type: "due", values: "valuearray" };
  return args.map((arg) => {
    const other = arg.type === "namedArgument" ? otherNames[arg.name] : undefined;
    return other && takes.includes(other) ? ({ ...arg, name: other } as Argument) : arg;
  });
}
