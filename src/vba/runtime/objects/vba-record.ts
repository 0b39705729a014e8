// Values of user-defined Types. They are copied when assigned, yet a variable's own
// record stays the same one when it is overwritten: With, ByRef and locks hold on to it.

import type { VbaRecordDefinition, VbaRecordField } from "../../language/record-definition";
import type { VbaBinding } from "../binding";
import { VbaError, vbaCompileError, vbaLimitError } from "../values/failures";
import { isVbaArray, isVbaNothing, isVbaRecord, type VbaValue } from "../values/vba-value";
import {
  assertVbaValueUnlocked,
  bindVbaArrayInstantiation,
  cloneVbaValue,
  type CopyBudget,
  type VbaArray,
} from "./vba-array";

/** What the session knows about making and storing fields. */
export type RecordOperations = {
  /**
   * Called once for each field, in the order of the definition, when a record is made without
   * given values.
   */
  initialize(field: VbaRecordField): VbaValue;
  coerce(value: VbaValue, field: VbaRecordField): VbaValue;
  instantiate(kind: string): VbaValue;
};

/**
 * A limit on `depth` in `clone`: a record at depth 16 is still copied, one at 17 is refused.
 */
const deepestNesting = 16;

export class VbaRecord {
  readonly tag = "record";
  readonly values: Map<string, VbaValue>;

  constructor(
    readonly definition: VbaRecordDefinition,
    readonly operations: RecordOperations,
    values?: Map<string, VbaValue>,
  ) {
    // A map that is passed in is kept, not copied, so the caller must give it up. `clone` uses
    // this to skip initializing fields that it has already copied.
    this.values =
      values ??
      new Map(definition.fields.map((field) => [field.name, operations.initialize(field)]));
  }

  /**
   * The name must match the definition's spelling exactly. Each call makes a new binding, but
   * bindings hold no value: they read and write `values`, so two of them for one field always
   * agree.
   */
  binding(name: string): VbaBinding {
    const field = this.definition.fields.find((one) => one.name === name);
    if (!field) throw vbaCompileError(`VBA Type field not found: ${name}`);
    return field.bounds ? new ArrayField(this, field) : new PlainField(this, field);
  }

  /** Error 10 when somebody works in one of its arrays. An array of fixed size stays itself. */
  assertReplaceable(): void {
    for (const field of this.definition.fields) {
      const value = this.values.get(field.name);
      // A fixed array is filled anew in `replace` and not exchanged, so only its elements must be
      // free. Any other value is exchanged and is checked as a whole.
      if (isFixedArray(field) && isVbaArray(value))
        value.elements().forEach(assertVbaValueUnlocked);
      else assertVbaValueUnlocked(value);
    }
  }

  /** Takes over the fields of another value of its Type, which nobody else holds. */
  replace(copy: VbaRecord): void {
    if (copy.definition.key !== this.definition.key) throw new VbaError(13);
    // All fields are checked before the first is written. A lock found here leaves the record as
    // it was, not half overwritten.
    this.assertReplaceable();
    for (const field of this.definition.fields) {
      const current = this.values.get(field.name);
      const next = copy.values.get(field.name);
      // Nested records and fixed arrays keep their identity and take over the contents. The rest
      // moves across without being copied, which is why nobody else may hold `copy`: the two would
      // share its arrays.
      if (isVbaRecord(current) && isVbaRecord(next)) current.replace(next);
      else if (isFixedArray(field) && isVbaArray(current) && isVbaArray(next))
        current.takeOver(next);
      else this.values.set(field.name, next);
    }
  }

  clone(depth: number, budget: CopyBudget): VbaRecord {
    if (depth > deepestNesting) throw vbaLimitError("VBA Type nesting limit reached");
    // The budget is shared by the whole copy and is charged before the fields are copied. A record
    // of 3 fields takes 3 from it, and each record nested in it takes its own count in turn.
    budget.left -= this.values.size;
    if (budget.left < 0) throw vbaLimitError("VBA nested Type value exceeds 20,000 entries");
    const values = new Map<string, VbaValue>();
    for (const [name, value] of this.values)
      values.set(name, cloneVbaValue(value, depth + 1, budget));
    return new VbaRecord(this.definition, this.operations, values);
  }
}

/**
 * `bounds` has three cases: undefined for a field that is no array, an empty list for a dynamic
 * array, and a filled list for one of fixed size.
 */
function isFixedArray({ bounds }: VbaRecordField): boolean {
  return bounds !== undefined && bounds.length > 0;
}

class PlainField implements VbaBinding {
  readonly storage = true;

  constructor(
    private readonly record: VbaRecord,
    private readonly field: VbaRecordField,
  ) {}

  get kind(): string {
    return this.field.kind;
  }

  peek(): VbaValue {
    return this.record.values.get(this.field.name);
  }

  /**
   * A field declared As New gets its object at the first read, and again at the next read after it
   * was set to Nothing. `peek` looks without making one.
   */
  get(): VbaValue {
    const value = this.peek();
    if (!this.field.autoNew || (value !== undefined && !isVbaNothing(value))) return value;
    const made = this.record.operations.instantiate(this.field.kind);
    this.record.values.set(this.field.name, made);
    return made;
  }

  set(value: VbaValue): void {
    const current = this.peek();
    // Converted before anything is touched, so a value that does not fit leaves the field alone.
    // `replace` moves the fields of `next` across, so a record that comes from `coerce` must not
    // be held elsewhere.
    const next = this.record.operations.coerce(value, this.field);
    if (isVbaRecord(current) && isVbaRecord(next)) return current.replace(next);
    assertVbaValueUnlocked(current);
    this.record.values.set(this.field.name, next);
  }
}

class ArrayField implements VbaBinding {
  readonly storage = true;
  readonly isArray = true;

  constructor(
    private readonly record: VbaRecord,
    private readonly field: VbaRecordField,
  ) {}

  get kind(): string {
    return this.field.kind;
  }

  get fixed(): boolean {
    return isFixedArray(this.field);
  }

  peek(): VbaValue {
    return this.record.values.get(this.field.name);
  }

  get(): VbaValue {
    const { field, record } = this;
    const array = this.peek() as VbaArray;
    // With As New, the array is given the means to make its elements; this is renewed at each
    // `get`.
    if (field.autoNew)
      bindVbaArrayInstantiation(array, () => record.operations.instantiate(field.kind));
    return array;
  }

  set(value: VbaValue): void {
    const { field, record } = this;
    // An array without a kind counts as Variant. A fixed field also wants the same lower and upper
    // bound in each dimension: a field (1 To 3) refuses an array (0 To 2), though both have three
    // elements.
    const fits =
      isVbaArray(value) &&
      (value.kind ?? "variant") === field.kind &&
      (!this.fixed || hasBounds(value, field.bounds!));
    if (!fits) throw new VbaError(13);
    assertVbaValueUnlocked(this.peek());
    // The field gets its own copy, so later changes to the assigned array do not show in the
    // record.
    record.values.set(field.name, cloneVbaValue(value));
  }
}

function hasBounds({ bounds }: VbaArray, wanted: NonNullable<VbaRecordField["bounds"]>): boolean {
  return (
    bounds?.length === wanted.length &&
    bounds.every(([lower, upper], at) => lower === wanted[at]![0] && upper === wanted[at]![1])
  );
}
