// CallByName: a member whose name is only known when the macro runs.

import { dictionaryBinding, dictionaryCall } from "./dictionary-members";
import { hostMemberBinding, hostModuleOf, readHostMember } from "./host-members";
import { assignProperty, literal } from "../evaluate/default-binding";
import { invoke } from "../evaluate/invoke";
import type { OrderedArguments } from "../evaluate/ordered-arguments";
import { plain, scalar, variantArgument } from "../evaluate/scalar";
import type { Argument } from "../../language/syntax-tree";
import { procedureReference } from "../evaluate/meaning";
import type { SessionState, VbaFrame, VbaModule } from "../session-state";
import { numericNumber } from "../values/conversions";
import { VbaError } from "../values/failures";
import { longNumber } from "../values/numbers";
import { roundEven } from "../values/ratios";
import { text } from "../values/text";
import {
  isObjectValue,
  isOfficeObject,
  isVbaCollection,
  isVbaDictionary,
  isVbaInstance,
  isVbaNothing,
  type VbaObject,
  type VbaValue,
} from "../values/vba-value";
import type { VbaCollection } from "./vba-collection";
import type { VbaDictionary } from "./vba-dictionary";
import { instanceTarget } from "./vba-instance";

type Mode = "method" | "get" | "let" | "set";

const modes = new Map<number, Mode>([
  [1, "method"],
  [2, "get"],
  [4, "let"],
  [8, "set"],
]);

type Call = {
  readonly session: SessionState;
  readonly frame: VbaFrame;
  readonly name: string;
  readonly mode: Mode;
  /** Values in hand; what was left out is omitted. */
  readonly args: readonly Argument[];
};

/** The object, the name and the kind of call come first. */
export function callByName(
  session: SessionState,
  nodes: OrderedArguments,
  frame: VbaFrame,
): VbaValue {
  const [objectNode, nameNode, typeNode, ...rest] = nodes;
  if (!objectNode || !nameNode || !typeNode) throw new VbaError(450);
  const object = instanceTarget(variantArgument(session, objectNode, frame));
  const name = text(plain(session, nameNode, frame)).toLowerCase();
  const type = roundEven(numericNumber(plain(session, typeNode, frame)));
  const args = rest.map((node): Argument => {
    if (!node) return { type: "omitted" };
    return literal(variantArgument(session, node, frame));
  });
  if (object === undefined || isVbaNothing(object)) throw new VbaError(91);
  if (!isObjectValue(object)) throw new VbaError(424);
  const mode = modes.get(type);
  if (!mode || !/^[a-z_]\w{0,254}$/.test(name)) throw new VbaError(5);
  return callMember({ session, frame, name, mode, args }, object);
}

function callMember(call: Call, object: Exclude<VbaObject, { tag: "nothing" }>): VbaValue {
  if (isVbaInstance(object)) return moduleMember(call, object.module);
  if (isVbaDictionary(object)) return dictionaryMember(call, object);
  if (isVbaCollection(object)) return collectionMember(call, object);
  const module = hostModuleOf(call.session, object);
  const isOwn = module !== undefined && hasMember(call, module);
  return isOwn ? moduleMember(call, module) : officeMember(call, object);
}

/** The value that Let and Set assign; the arguments before it are indexes. */
function assigned({ session, frame, mode, args }: Call): {
  value: VbaValue;
  indexes: readonly Argument[];
} {
  const last = args.at(-1);
  if (last?.type !== "literal") throw new VbaError(450);
  if (mode === "let")
    return { value: scalar(session, last.value, frame), indexes: args.slice(0, -1) };
  if (last.value !== undefined && !isObjectValue(last.value)) throw new VbaError(424);
  return { value: last.value, indexes: args.slice(0, -1) };
}

const isAssignment = ({ mode }: Call) => mode === "let" || mode === "set";

/** For assignments that take no indexes. */
function assignedAlone(call: Call): VbaValue {
  if (call.args.length !== 1) throw new VbaError(450);
  return assigned(call).value;
}

// --- Members of the project's own modules ---------------------------------------

function namesOf({ session }: Call, { definition }: VbaModule) {
  return session.names.modules.get(definition)!;
}

function hasMember(call: Call, module: VbaModule): boolean {
  const { variables, procedures } = namesOf(call, module);
  return variables.has(call.name) || procedures.has(call.name);
}

function moduleMember(call: Call, module: VbaModule): VbaValue {
  const { session, frame, name, mode, args } = call;
  const { variables, procedures } = namesOf(call, module);
  const declared = variables.get(name);
  if (declared) {
    if (declared.visibility !== "public" || mode === "method") throw new VbaError(438);
    const cell = module.scope.get(name)!;
    if (mode === "get") {
      if (args.length > 0) throw new VbaError(450);
      return cell.get();
    }
    cell.set(assignedAlone(call));
    return undefined;
  }
  const kind = mode === "method" ? undefined : mode;
  const procedure = procedures.get(name)?.find(({ propertyKind }) => propertyKind === kind);
  const isOwn = name === "class_initialize" || name === "class_terminate";
  if (!procedure || procedure.visibility !== "public" || isOwn) throw new VbaError(438);
  const reference = procedureReference(module, procedure);
  if (!isAssignment(call)) return invoke(session, reference, args, frame);
  const { value, indexes } = assigned(call);
  assignProperty(session, reference, indexes, value, frame);
  return undefined;
}

// --- Containers -----------------------------------------------------------------

const dictionaryMembers: Readonly<Record<Mode, readonly string[]>> = {
  get: ["count", "comparemode", "item"],
  method: ["add", "exists", "remove", "removeall", "keys", "items"],
  let: ["item", "key", "comparemode"],
  set: ["item", "key", "comparemode"],
};

function dictionaryMember(call: Call, dictionary: VbaDictionary): VbaValue {
  const { session, frame, name, mode, args } = call;
  if (!dictionaryMembers[mode].includes(name)) throw new VbaError(438);
  if (!isAssignment(call)) return dictionaryCall(session, dictionary, name, args, frame);
  const last = args.at(-1);
  if (last?.type !== "literal") throw new VbaError(450);
  const value = mode === "let" ? scalar(session, last.value, frame) : last.value;
  dictionaryBinding(session, dictionary, name, args.slice(0, -1), frame, mode === "set").set(value);
  return undefined;
}

function collectionMember(call: Call, collection: VbaCollection): VbaValue {
  const { session, frame, name, mode, args } = call;
  if (mode === "get" && name === "count") {
    if (args.length > 0) throw new VbaError(450);
    return longNumber(collection.count);
  }
  const isKnown =
    mode === "get" ? name === "item" : mode === "method" && /^(add|remove)$/.test(name);
  if (!isKnown) throw new VbaError(438);
  return invoke(
    session,
    { tag: "reference", kind: "collectionMethod", collection, name },
    args,
    frame,
  );
}

// --- Office objects -------------------------------------------------------------

function officeMember(call: Call, object: VbaValue): VbaValue {
  const { session, frame, name, mode, args } = call;
  if (isAssignment(call)) {
    const value = assignedAlone(call);
    hostMemberBinding(session, object, name, frame, mode === "set", false).set(value);
    return undefined;
  }
  const member = readHostMember(session, object, name, frame, "callee", false);
  if (mode === "get" && args.length === 0)
    return variantArgument(session, literal(member as VbaValue), frame);
  if (!isOfficeObject(member)) throw new VbaError(438);
  return invoke(session, member, args, frame);
}
