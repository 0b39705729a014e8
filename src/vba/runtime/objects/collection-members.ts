// The members of a Collection, as code calls them.

import type { Argument } from "../../language/syntax-tree";
import { evaluate } from "../evaluate/evaluate";
import { orderedArguments } from "../evaluate/ordered-arguments";
import { called, plain } from "../evaluate/scalar";
import type { VbaReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import { numericForOffice } from "../values/conversions";
import { VbaError } from "../values/failures";
import { text } from "../values/text";
import type { VbaValue } from "../values/vba-value";
import type { VbaCollection } from "./vba-collection";
import { instanceTarget } from "./vba-instance";

const names: Readonly<Record<string, readonly string[]>> = {
  add: ["item", "key", "before", "after"],
  item: ["index"],
  remove: ["index"],
};

/** `collection(index)` */
export function collectionItem(
  session: SessionState,
  collection: VbaCollection,
  args: readonly Argument[],
  frame: VbaFrame,
): VbaValue {
  return callMember(session, collection, "item", args, frame);
}

/** Add, Item and Remove. */
export function callCollectionMethod(
  session: SessionState,
  { collection, name }: Extract<VbaReference, { kind: "collectionMethod" }>,
  args: readonly Argument[],
  frame: VbaFrame,
): VbaValue {
  return callMember(session, collection, name, args, frame);
}

function callMember(
  session: SessionState,
  collection: VbaCollection,
  name: string,
  args: readonly Argument[],
  frame: VbaFrame,
): VbaValue {
  const takes = names[name]!;
  const order = orderedArguments(args, takes);
  const [first, key, before, after] = order;
  if (!first || order.length > takes.length) throw new VbaError(450);
  const index = (node: typeof first | undefined) =>
    node && numericForOffice(plain(session, node, frame));
  if (name === "item") return collection.item(index(first));
  if (name === "remove") return void collection.remove(index(first));
  const item = instanceTarget(called(session, evaluate(session, first, frame), frame));
  const keyText = key && text(plain(session, key, frame));
  return void collection.add(item, keyText, index(before), index(after));
}
