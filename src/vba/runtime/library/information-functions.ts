// Functions that tell what a value is.

import { isRecordKind } from "../../language/record-definition";
import type { Expression } from "../../language/syntax-tree";
import { evaluate } from "../evaluate/evaluate";
import { isMissing, variableNamed } from "../evaluate/find-cell";
import { isObjectKind } from "../evaluate/kinds";
import { called, informationValue, objectMark } from "../evaluate/scalar";
import { officeKinds } from "../objects/office-kinds";
import { isReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import { numericNumber } from "../values/conversions";
import { isDate, parseDateText } from "../values/dates";
import { VbaError, vbaCompileError } from "../values/failures";
import { longNumber } from "../values/numbers";
import {
  isObjectValue,
  isVbaArray,
  isVbaErrorValue,
  isVbaNull,
  isVbaNumeric,
  isVbaRecord,
  type VbaObject,
  type VbaValue,
} from "../values/vba-value";
import type { BuiltinTable, OwnCall, OwnFunction } from "./builtin-function";

/** An object without a value of its own is none of these things. */
function asks(test: (value: VbaValue) => boolean, named?: string): OwnFunction {
  return {
    takes: named ?? "expression",
    ...(named ? {} : { positional: true }),
    evaluate: ({ session, frame, nodes: [node] }) => {
      const value = informationValue(session, node!, frame);
      return value !== objectMark && test(value);
    },
  };
}

export const informationFunctions: BuiltinTable = {
  typename: {
    takes: "varname",
    positional: true,
    evaluate: (call) => {
      const value = introspected(call);
      return isObject(call, value) ? objectName(value) : typeName(value);
    },
  },
  vartype: {
    takes: "varname",
    positional: true,
    evaluate: (call) => {
      const value = introspected(call);
      return longNumber(isObject(call, value) && !isVbaArray(value) ? 9 : typeCode(call, value));
    },
  },
  isobject: {
    takes: "expression",
    positional: true,
    evaluate: (call) => isObject(call, introspected(call)),
  },
  isempty: asks((value) => value === undefined),
  isnull: asks(isVbaNull),
  isarray: asks(isVbaArray),
  iserror: asks(isVbaErrorValue, "arg"),
  isnumeric: asks(isNumeric),
  isdate: asks((value) => isDate(value) || (typeof value === "string" && isDateText(value))),
  ismissing: {
    takes: "argname",
    positional: true,
    evaluate: ({ session, frame, nodes: [node] }) => isMissing(session, node, frame),
  },
};

function isNumeric(value: VbaValue): boolean {
  if (typeof value === "boolean" || isVbaNull(value) || isDate(value)) return false;
  return succeeds(() => numericNumber(value));
}

function isDateText(text: string): boolean {
  return succeeds(() => parseDateText(text));
}

function succeeds(read: () => unknown): boolean {
  try {
    read();
    return true;
  } catch (error) {
    if (error instanceof VbaError) return false;
    throw error;
  }
}

// --- Types ----------------------------------------------------------------------

/** The value of an argument that must be a value. */
function introspected({ session, frame, nodes: [node] }: OwnCall): VbaValue {
  const value = evaluate(session, node!, frame);
  if (isVbaRecord(value) || (isVbaArray(value) && isRecordKind(value.kind)))
    throw vbaCompileError(
      "A user-defined Type cannot be passed to a Variant introspection function.",
    );
  const noValues = ["enumType", "officeLibrary", "vbaLibrary", "vbaModule"];
  if (isReference(value) && noValues.includes(value.kind))
    throw vbaCompileError("Expected variable or procedure, not Enum type or Office library");
  return called(session, value, frame);
}

/** An object, or a variable for objects that holds none. */
function isObject({ session, frame, nodes: [node] }: OwnCall, value: VbaValue): boolean {
  return isObjectValue(value) || (value === undefined && isObjectName(session, node!, frame));
}

function isObjectName(session: SessionState, node: Expression, frame: VbaFrame): boolean {
  const cell = node.type === "name" ? variableNamed(session, frame, node.name) : undefined;
  return cell !== undefined && !cell.isArray && isObjectKind(session, cell.kind);
}

const kindNames = new Map<string, [name: string, code: number]>([
  ["integer", ["Integer", 2]],
  ["long", ["Long", 3]],
  ["single", ["Single", 4]],
  ["double", ["Double", 5]],
  ["currency", ["Currency", 6]],
  ["date", ["Date", 7]],
  ["string", ["String", 8]],
  ["object", ["Object", 9]],
  ["boolean", ["Boolean", 11]],
  ["decimal", ["Decimal", 14]],
  ["byte", ["Byte", 17]],
  ["longlong", ["LongLong", 20]],
  ["collection", ["Collection", 9]],
  ["dictionary", ["Dictionary", 9]],
  ["scripting.dictionary", ["Dictionary", 9]],
]);

const arrayCode = 8_192;
const variantCode = 12;

function typeName(value: VbaValue): string {
  if (value === undefined) return "Empty";
  if (isVbaNull(value)) return "Null";
  if (isVbaErrorValue(value)) return "Error";
  if (isVbaArray(value)) return `${elementName(value.kind)}()`;
  return kindNames.get(kindOf(value))![0];
}

function elementName(kind = "variant"): string {
  return kindNames.get(kind)?.[0] ?? officeKinds.get(kind)?.typeName ?? "Variant";
}

/** Of a text, a Boolean or a number. */
function kindOf(value: VbaValue): string {
  if (isVbaNumeric(value)) return value.kind;
  return typeof value === "number" ? "double" : typeof value;
}

function typeCode({ session }: OwnCall, value: VbaValue): number {
  if (value === undefined) return 0;
  if (isVbaNull(value)) return 1;
  if (isVbaErrorValue(value)) return 10;
  if (!isVbaArray(value)) return kindNames.get(kindOf(value))![1];
  const { kind = "variant" } = value;
  return arrayCode + (kindNames.get(kind)?.[1] ?? (isObjectKind(session, kind) ? 9 : variantCode));
}

// --- Objects --------------------------------------------------------------------

const officeNames: Readonly<Record<string, string>> = {
  format: "Interior",
  ...Object.fromEntries(
    [...officeKinds]
      .filter(([name]) => !name.includes("."))
      .flatMap(([, { kinds, typeName: shown }]) =>
        kinds.filter((kind) => kind !== "format").map((kind) => [kind, shown]),
      ),
  ),
};

function objectName(value: VbaValue): string {
  const object = value as VbaObject | undefined;
  switch (object?.tag) {
    case "instance":
      return object.module.definition.name;
    case "collection":
      return "Collection";
    case "dictionary":
      return "Dictionary";
    case "office": {
      const isFont = (object as { style?: string }).style === "font";
      return object.kind === "format" && isFont ? "Font" : (officeNames[object.kind] ?? "Object");
    }
    default:
      return "Nothing";
  }
}
