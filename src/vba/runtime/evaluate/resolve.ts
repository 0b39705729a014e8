// What a plain name in an expression gives when it is no variable.

import type { Evaluated } from "../references";
import { builtinReference } from "../library/call-builtin";
import type { SessionState, VbaFrame } from "../session-state";
import { vbaFailure } from "../values/failures";
import type { VbaValue } from "../values/vba-value";
import { declareImplicitly, enumMember, undeclared } from "./find-cell";
import { invoke } from "./invoke";
import { meaningOf, procedureReference } from "./meaning";

/**
 * What an expression is read for. A callee isn't called yet, since its arguments follow;
 * an argument isn't either, as its parameter may want its cell. The callee of a statement
 * is read like a value, but nobody can call a name that is new.
 */
export type Use = "value" | "callee" | "argument" | "statement";

/** Whether properties and the clock are read at once. */
function readsAtOnce(use: Use): boolean {
  return use === "value" || use === "statement";
}

const clock = new Set(["date", "time", "now", "timer"]);

/** `stringReturn`: the name was written with a dollar sign. */
export function resolve(
  session: SessionState,
  frame: VbaFrame,
  name: string,
  use: Use = "value",
  stringReturn = false,
): Evaluated {
  if (name === "me") return me(session, frame);
  const { module } = frame;
  const member = enumMember(session, module, name);
  if (member) return member;
  const meaning = meaningOf(session, module, name);
  switch (meaning.kind) {
    case "fixed":
      return meaning.value;
    case "own":
      return autoProperty(session, procedureReference(module, meaning.procedure), frame, use);
    case "hostModule":
      return session.hostModules.get(meaning.module)!;
    case "hostMember":
      return session.host.moduleRoot(session.hostModules.get(module)!, name);
    case "officeRoot":
      return session.host.root(name);
    case "intrinsic":
      return intrinsicFunction(session, name, frame, use, stringReturn);
    case "undeclared":
      // On Error can't pass over a call of what isn't there: the macro would go on without it.
      if (use === "callee" || use === "statement" || module.definition.explicit)
        throw undeclared(name);
      return declareImplicitly(session, frame, name).get();
  }
}

/** Code of a class is always about the instance itself, never about a view of it. */
function me(session: SessionState, { module }: VbaFrame): VbaValue {
  const self = module.instance ?? session.hostModules.get(module);
  if (self) return self;
  throw vbaFailure("Me is not available outside a bound class or host module.");
}

/** Date, Time, Now and Timer are read at once, all others wait for their arguments. */
export function intrinsicFunction(
  session: SessionState,
  name: string,
  frame: VbaFrame,
  use: Use,
  stringReturn: boolean,
): Evaluated {
  const reference = builtinReference(name, stringReturn);
  return clock.has(name) && readsAtOnce(use) ? invoke(session, reference, [], frame) : reference;
}

/** A Property Get without parameters is read like a variable. */
export function autoProperty(
  session: SessionState,
  value: Evaluated,
  frame: VbaFrame,
  use: Use,
): Evaluated {
  const isProperty =
    typeof value === "object" &&
    value.tag === "reference" &&
    value.kind === "procedure" &&
    value.procedure.propertyKind === "get" &&
    value.procedure.params.length === 0;
  return isProperty && readsAtOnce(use) ? invoke(session, value, [], frame) : value;
}
