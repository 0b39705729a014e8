// Executes one instruction. Loops are in `loops`, simple statements in `statement`.

import { withTarget } from "../evaluate/argument-binding";
import { compare, type Operand, operand } from "../evaluate/operators";
import { plain } from "../evaluate/scalar";
import type { CaseTest, Expression } from "../../language/syntax-tree";
import { isReference } from "../references";
import type { Instruction } from "../program";
import type { SessionState, VbaFrame } from "../session-state";
import { vbaCompileError } from "../values/failures";
import { truth } from "../values/text";
import { checkLoop, nextRound, startCounter, startEach } from "./loops";
import type { Running } from "./run-frame";
import { runStatement } from "./statement";

/** The position to go on at. */
export function execute(
  session: SessionState,
  running: Running,
  instruction: Instruction,
  position: number,
): number {
  const { frame, control } = running;
  const next = position + 1;
  switch (instruction.op) {
    case "statement":
      return runStatement(session, running, instruction.node, position) ?? next;
    case "condition": {
      const isTrue = truth(plain(session, instruction.value, frame));
      return isTrue === instruction.when ? instruction.target : next;
    }
    case "jump":
      return instruction.target;
    case "forCheck":
      return checkLoop(session, control, instruction.id) ? next : instruction.target;
    case "forNext":
      nextRound(control, instruction.id);
      return instruction.target;
    case "forStart":
      control.loops.set(instruction.id, startCounter(session, instruction.node, frame));
      return next;
    case "eachStart":
      control.loops.set(instruction.id, startEach(session, running, instruction.node));
      return next;
    case "forEnd":
      control.loops.delete(instruction.id);
      return next;
    case "selectValue":
      control.selects.set(instruction.id, operand(session, instruction.value, frame));
      return next;
    case "case": {
      const kept = control.selects.get(instruction.id) ?? { value: undefined, variant: true };
      const matches = instruction.cases.some((test) => isCase(session, frame, kept, test));
      return matches ? next : instruction.target;
    }
    case "withEnter":
      enterWith(session, running, instruction.id, instruction.value);
      return next;
    case "withLeave":
      control.withs.delete(instruction.id);
      return next;
    case "return":
      return running.program.code.length;
    case "nop":
      return next;
  }
}

function isCase(session: SessionState, frame: VbaFrame, kept: Operand, test: CaseTest): boolean {
  const value = operand(session, test.value, frame);
  if (test.op !== "range") return compare(session, frame, test.op, kept, value);
  if (!compare(session, frame, ">=", kept, value)) return false;
  return compare(session, frame, "<=", kept, operand(session, test.end, frame));
}

const noTargets = new Set(["enumType", "officeLibrary", "vbaLibrary", "vbaModule"]);

function enterWith(
  session: SessionState,
  { frame, control, locks }: Running,
  id: number,
  node: Expression,
): void {
  const { value, arrayLocks } = withTarget(session, node, frame);
  if (isReference(value) && noTargets.has(value.kind))
    throw vbaCompileError("An Enum type or Office library cannot be the target of With");
  control.withs.set(id, { value, arrayLocks, token: locks.hold(arrayLocks) });
}
