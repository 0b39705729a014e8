// Declared kinds: what `As Long` or `As Range` means for the values of a variable. Every
// value that is stored passes `kindValue`; whatever grows passes `bounded`.

import { isRecordKind } from "../../language/record-definition";
import { officeKinds } from "../objects/office-kinds";
import { cloneVbaValue } from "../objects/vba-array";
import { instanceTarget, instanceView } from "../objects/vba-instance";
import type { SessionState, VbaModule } from "../session-state";
import { coerceNumeric } from "../values/conversions";
import { coerceDate } from "../values/dates";
import { VbaError, vbaFailure, vbaLimitError } from "../values/failures";
import { text, truth } from "../values/text";
import {
  isObjectValue,
  isOfficeObject,
  isVbaCollection,
  isVbaDictionary,
  isVbaInstance,
  isVbaNothing,
  isVbaNull,
  isVbaNumeric,
  isVbaRecord,
  VBA_NOTHING,
  type VbaValue,
} from "../values/vba-value";
import { newRecord } from "./records";

export const longestText = 100_000;

/** The value, unless it is too large to go on with. */
export function bounded(value: VbaValue): VbaValue {
  if (typeof value === "number" && !Number.isFinite(value))
    throw vbaFailure("VBA numeric overflow.");
  if (typeof value === "string" && value.length > longestText)
    throw vbaLimitError("VBA text exceeds 100,000 characters.");
  return value;
}

export function isVariantKind(kind: string | undefined): boolean {
  return kind === undefined || kind === "variant";
}

export function isDictionaryKind(kind: string | undefined): boolean {
  return kind === "dictionary" || kind === "scripting.dictionary";
}

/** The project's class of that name. It takes precedence over any Office type. */
export function classNamed(session: SessionState, name: string): VbaModule | undefined {
  const module = session.modules.get(name);
  return module?.definition.type === "class" ? module : undefined;
}

export function isObjectKind(session: SessionState, kind: string | undefined): boolean {
  if (kind === undefined || dataKinds.has(kind) || isRecordKind(kind)) return false;
  return (
    ["object", "collection"].includes(kind) ||
    isDictionaryKind(kind) ||
    officeKinds.has(kind) ||
    classNamed(session, kind) !== undefined
  );
}

const zeros: ReadonlyMap<string, VbaValue> = new Map(
  ["byte", "integer", "long", "longlong", "single", "double", "currency", "decimal", "date"].map(
    (kind) => [kind, coerceNumeric(kind, 0)],
  ),
);

const dataKinds = new Set(["variant", "string", "boolean", ...zeros.keys()]);

/** What a variable of the kind holds before anything is assigned. */
export function defaultValue(session: SessionState, kind: string | undefined): VbaValue {
  if (kind === undefined || kind === "variant") return undefined;
  if (kind === "string") return "";
  if (kind === "boolean") return false;
  const zero = zeros.get(kind);
  if (zero !== undefined) return zero;
  if (isRecordKind(kind)) return newRecord(session, kind);
  return isObjectKind(session, kind) ? VBA_NOTHING : coerceNumeric(kind, 0);
}

/** The value as a cell of that kind stores it. */
export function kindValue(
  session: SessionState,
  value: VbaValue,
  kind: string | undefined,
): VbaValue {
  if (kind === undefined || kind === "variant") return variantValue(value);
  if (isVbaNumeric(value) && value.kind === kind) return value;
  if (isRecordKind(kind)) return recordValue(value, kind);
  if (isVbaNull(value)) throw new VbaError(94);
  switch (kind) {
    case "string":
      return text(value);
    case "boolean":
      return truth(value);
    case "date":
      return coerceDate(value);
  }
  if (zeros.has(kind) || !isObjectKind(session, kind)) return coerceNumeric(kind, value);
  return objectOfKind(session, value, kind);
}

function variantValue(value: VbaValue): VbaValue {
  if (typeof value !== "object") return bounded(value);
  if (value.tag === "number") return value;
  if (isVbaRecord(value))
    throw vbaFailure(
      "VBA user-defined Type to Variant conversion is not implemented yet; use a typed variable.",
    );
  return cloneVbaValue(instanceTarget(value));
}

function recordValue(value: VbaValue, kind: string): VbaValue {
  if (isVbaRecord(value) && value.definition.key === kind) return cloneVbaValue(value);
  throw new VbaError(13, "Type mismatch: the same user-defined Type is required.");
}

function objectOfKind(session: SessionState, value: VbaValue, kind: string): VbaValue {
  if (value === undefined || isVbaNothing(value)) return value;
  if (kind === "object") {
    if (isObjectValue(value)) return instanceTarget(value);
    throw vbaFailure("Object required.");
  }
  if (classNamed(session, kind)) {
    if (isVbaInstance(value)) return instanceView(value, kind);
  } else if (isOfKind(session, value, kind)) return value;
  throw new VbaError(13);
}

/** Whether an object is a Collection, a Dictionary or an Office object of that kind. */
export function isOfKind(session: SessionState, value: VbaValue, kind: string): boolean {
  if (kind === "collection") return isVbaCollection(value);
  if (isDictionaryKind(kind)) return isVbaDictionary(value);
  if (!isOfficeObject(value) || !officeKinds.get(kind)?.kinds.includes(value.kind)) return false;
  if (value.kind === "format" && (value as { style?: string }).style !== "font") return false;
  const library = kind.includes(".") ? kind.split(".")[0] : undefined;
  const model = library === "excel" ? "workbook" : "document";
  return library === undefined || session.model?.kind === model;
}
