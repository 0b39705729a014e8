// The members of a Collection, as code calls them.

import type { Argument } from "../../language/syntax-tree";
import { notBuilt } from "../not-built";
import type { VbaReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import type { VbaValue } from "../values/vba-value";
import type { VbaCollection } from "./vba-collection";

/** `collection(index)` */
export function collectionItem(
  _session: SessionState,
  _collection: VbaCollection,
  _args: readonly Argument[],
  _frame: VbaFrame,
): VbaValue {
  return notBuilt("collectionItem");
}

/** Add, Item and Remove. */
export function callCollectionMethod(
  _session: SessionState,
  _method: Extract<VbaReference, { kind: "collectionMethod" }>,
  _args: readonly Argument[],
  _frame: VbaFrame,
): VbaValue {
  return notBuilt("callCollectionMethod");
}
