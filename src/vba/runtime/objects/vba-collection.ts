// The Collection: items in order, some with a text as their key.

import type { VbaValue } from "../values/vba-value";
import { notBuilt } from "../not-built";

export class VbaCollection {
  readonly tag = "collection";
  version = 0; // counts every Add and Remove

  get count(): number {
    return notBuilt("VbaCollection.count");
  }

  /** By key or by position, which counts from 1. */
  item(_index: VbaValue): VbaValue {
    return notBuilt("VbaCollection.item");
  }

  add(_value: VbaValue, _key?: VbaValue, _before?: VbaValue, _after?: VbaValue): void {
    notBuilt("VbaCollection.add");
  }

  remove(_index: VbaValue): void {
    notBuilt("VbaCollection.remove");
  }
}
