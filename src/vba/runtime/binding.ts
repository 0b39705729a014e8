// Cells: everything that a macro reads from and writes to, from variables to the
// properties of objects. Whoever holds a cell needn't know which it is.

import type { VbaArray } from "./objects/vba-array";
import type { VbaValue } from "./values/vba-value";

export interface VbaBinding {
  /** The declared kind of a variable, parameter, element or field; none for Variant. */
  readonly kind?: string | undefined;
  /** Owns one value: a variable, constant, parameter, array element or field. */
  readonly storage?: boolean;
  readonly constant?: boolean;
  /** Declared as an array; `fixed` when with bounds. */
  readonly isArray?: boolean;
  readonly fixed?: boolean;
  /** Only carries a value, and can't be written. */
  readonly temporary?: boolean;
  /** A parameter that may be left out, and was. */
  readonly missing?: boolean;
  /** These must neither grow nor go while somebody holds the cell. */
  readonly arrayLocks?: readonly VbaArray[];
  /** The value, without anything happening. */
  peek(): VbaValue;
  get(): VbaValue;
  set(value: VbaValue): void;
}

/** The place of each name among the cells of a procedure or a module. */
export type NameLayout = Map<string, number>;

/** A name that stands for no cell, such as Me, has this place. It stays empty. */
export const noPlace = 0;

export function placeOf(layout: NameLayout, name: string): number {
  let place = layout.get(name);
  if (place === undefined) layout.set(name, (place = layout.size + 1));
  return place;
}

/**
 * The cells of a running procedure or of a module. Every name that the code mentions
 * has had its place since the project was compiled; the place is empty as long as the
 * name is declared elsewhere or nowhere.
 */
export class VbaScope {
  readonly cells: (VbaBinding | undefined)[] = [];

  constructor(readonly layout: NameLayout) {}

  get(name: string): VbaBinding | undefined {
    const place = this.layout.get(name);
    return place === undefined ? undefined : this.cells[place];
  }

  set(name: string, binding: VbaBinding): void {
    this.cells[placeOf(this.layout, name)] = binding;
  }

  /** Empties all places. */
  clear(): void {
    this.cells.length = 0;
  }
}
