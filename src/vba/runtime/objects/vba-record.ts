// Values of user-defined Types. They are copied when assigned, yet a variable's own
// record stays the same one when it is overwritten: With, ByRef and locks hold on to it.

import type { VbaRecordDefinition, VbaRecordField } from "../../language/record-definition";
import type { VbaBinding } from "../binding";
import { notBuilt } from "../not-built";
import type { VbaValue } from "../values/vba-value";

/** What the session knows about making and storing fields. */
export type RecordOperations = {
  initialize(field: VbaRecordField): VbaValue;
  coerce(value: VbaValue, field: VbaRecordField): VbaValue;
  instantiate(kind: string): VbaValue;
};

export class VbaRecord {
  readonly tag = "record";

  constructor(
    readonly definition: VbaRecordDefinition,
    readonly operations: RecordOperations,
  ) {}

  binding(_field: string): VbaBinding {
    return notBuilt("VbaRecord.binding");
  }

  /** Takes over the fields of another value of its Type, which nobody else holds. */
  replace(_copy: VbaRecord): void {
    notBuilt("VbaRecord.replace");
  }
}
