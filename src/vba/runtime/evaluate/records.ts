// New values of user-defined Types. What a run creates of them is counted, so that no
// macro fills the memory with them.

import type { VbaRecordField } from "../../language/record-definition";
import { VbaArray } from "../objects/vba-array";
import { newInstance } from "../objects/vba-instance";
import { type RecordOperations, VbaRecord } from "../objects/vba-record";
import { moduleFrame } from "../frame";
import type { SessionState } from "../session-state";
import { vbaFailure, vbaLimitError } from "../values/failures";
import { text } from "../values/text";
import type { VbaValue } from "../values/vba-value";
import { bounded, defaultValue, kindValue } from "./kinds";

const largestAllocation = 200_000; // places and characters in one run

export function newRecord(session: SessionState, kind: string): VbaRecord {
  const definition = session.project.recordTypes.get(kind);
  if (!definition) throw vbaFailure("Unknown VBA Type ", kind);
  session.recordAllocation += definition.units + definition.characters;
  if (session.recordAllocation > largestAllocation)
    throw vbaLimitError("VBA Type allocation limit reached; no changes were applied.");
  return new VbaRecord(definition, recordOperations(session, definition.moduleName));
}

function recordOperations(session: SessionState, moduleName: string): RecordOperations {
  const coerce = (value: VbaValue, field: VbaRecordField) =>
    field.fixedLength === undefined
      ? kindValue(session, value, field.kind)
      : bounded(text(value).slice(0, field.fixedLength).padEnd(field.fixedLength));
  return {
    coerce,
    initialize: (field) => initialField(session, field, coerce),
    instantiate: (kind) =>
      newInstance(session, kind, moduleFrame(session.modules.get(moduleName.toLowerCase())!)),
  };
}

/** Texts of fixed length begin as NUL characters, and only later get blanks. */
function initialField(
  session: SessionState,
  field: VbaRecordField,
  coerce: RecordOperations["coerce"],
): VbaValue {
  const { bounds, kind, fixedLength } = field;
  const blank = fixedLength === undefined ? undefined : "\0".repeat(fixedLength);
  if (!bounds) return blank ?? coerce(defaultValue(session, kind), field);
  const convert = (value: VbaValue) =>
    coerce(value === undefined ? defaultValue(session, kind) : value, field);
  return new VbaArray(
    bounds.length > 0 ? bounds : undefined,
    kind,
    convert,
    blank === undefined ? undefined : () => blank,
  );
}
