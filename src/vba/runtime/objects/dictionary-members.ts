// The members of a Dictionary, as code calls and assigns them.

import type { Argument } from "../../language/syntax-tree";
import type { VbaBinding } from "../binding";
import { throughCell } from "../evaluate/cells";
import { orderedArguments } from "../evaluate/ordered-arguments";
import { called, scalar } from "../evaluate/scalar";
import { evaluate } from "../evaluate/evaluate";
import type { SessionState, VbaFrame } from "../session-state";
import { numericNumber } from "../values/conversions";
import { VbaError } from "../values/failures";
import { longNumber } from "../values/numbers";
import { roundEven } from "../values/ratios";
import { isObjectValue, type VbaValue } from "../values/vba-value";
import type { VbaDictionary } from "./vba-dictionary";
import { instanceTarget } from "./vba-instance";

type Member = {
  readonly takes: readonly string[];
  call(dictionary: VbaDictionary, key: VbaValue, item: VbaValue): VbaValue;
};

const members = new Map<string, Member>([
  ["count", { takes: [], call: ({ count }) => longNumber(count) }],
  ["comparemode", { takes: [], call: ({ compareMode }) => longNumber(compareMode) }],
  ["keys", { takes: [], call: (dictionary) => dictionary.keys() }],
  ["items", { takes: [], call: (dictionary) => dictionary.items() }],
  ["removeall", { takes: [], call: (dictionary) => void dictionary.removeAll() }],
  [
    "add",
    { takes: ["key", "item"], call: (dictionary, key, item) => void dictionary.add(key, item) },
  ],
  ["exists", { takes: ["key"], call: (dictionary, key) => dictionary.exists(key) }],
  ["remove", { takes: ["key"], call: (dictionary, key) => void dictionary.remove(key) }],
  ["item", { takes: ["key"], call: (dictionary, key) => dictionary.item(key) }],
]);

/** `dictionary.member(args)`; the default member is "item". */
export function dictionaryCall(
  session: SessionState,
  dictionary: VbaDictionary,
  name: string,
  args: readonly Argument[],
  frame: VbaFrame,
): VbaValue {
  const member = members.get(name);
  if (!member) throw new VbaError(438);
  const order = orderedArguments(args, member.takes);
  if (order.length !== member.takes.length || order.includes(undefined)) throw new VbaError(450);
  const [key, item] = order.map((node) =>
    instanceTarget(called(session, evaluate(session, node!, frame), frame)),
  );
  return member.call(dictionary, keyOf(session, key, frame), item);
}

/** Objects are keys themselves. */
function keyOf(session: SessionState, key: VbaValue, frame: VbaFrame): VbaValue {
  return isObjectValue(key) ? key : scalar(session, key, frame);
}

/** The cell of `dictionary.member(args) = value`. */
export function dictionaryBinding(
  session: SessionState,
  dictionary: VbaDictionary,
  member: string,
  args: readonly Argument[],
  frame: VbaFrame,
  objectAssignment: boolean,
): VbaBinding {
  if (!["comparemode", "item", "key"].includes(member)) throw new VbaError(438);
  const order = orderedArguments(args, member === "comparemode" ? [] : ["key"]);
  const [node] = order;
  if (order.length !== (member === "comparemode" ? 0 : 1)) throw new VbaError(450);
  if (member === "comparemode")
    return throughCell(
      () => longNumber(dictionary.compareMode),
      (value) => {
        if (objectAssignment) throw new VbaError(424);
        dictionary.setCompareMode(roundEven(numericNumber(value)));
      },
    );
  if (!node) throw new VbaError(450);
  const given = instanceTarget(called(session, evaluate(session, node, frame), frame));
  const key = keyOf(session, given, frame);
  return throughCell(
    () => {
      if (member === "key") throw new VbaError(438);
      return dictionary.item(key);
    },
    (value) => {
      const isRefused = member === "key" || (value !== undefined && !isObjectValue(value));
      if (objectAssignment && isRefused) throw new VbaError(424);
      if (member === "key") dictionary.rename(key, value);
      else dictionary.setItem(key, instanceTarget(value));
    },
  );
}
