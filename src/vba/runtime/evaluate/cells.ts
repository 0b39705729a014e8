// The cells that are no variables: they carry a value, stand for an element of an array,
// or read and write through something else.

import type { VbaBinding } from "../binding";
import type { VbaArray } from "../objects/vba-array";
import { VbaError } from "../values/failures";
import type { VbaValue } from "../values/vba-value";

/** Only carries a value. */
export class Temporary implements VbaBinding {
  readonly temporary = true;

  constructor(
    private readonly value: VbaValue,
    readonly arrayLocks: readonly VbaArray[] = [],
  ) {}

  peek(): VbaValue {
    return this.value;
  }

  get(): VbaValue {
    return this.value;
  }

  set(): never {
    throw new VbaError(438);
  }
}

/** One element. While the cell is held, its array and those around it stay locked. */
export class Element implements VbaBinding {
  readonly storage = true;

  constructor(
    private readonly array: VbaArray,
    private readonly indices: readonly number[],
    readonly arrayLocks: readonly VbaArray[] = [],
  ) {}

  get kind(): string | undefined {
    return this.array.kind;
  }

  peek(): VbaValue {
    return this.array.peekAt(this.array.offset(this.indices));
  }

  get(): VbaValue {
    return this.array.get(this.indices);
  }

  set(value: VbaValue): void {
    this.array.set(this.indices, value);
  }
}

/** A cell that something else answers, such as a property. */
export function throughCell(get: () => VbaValue, set: (value: VbaValue) => void): VbaBinding {
  return { peek: () => undefined, get, set };
}
