// Runs the simple statements. Those that jump tell where to.

import type { Declaration, Expression, Statement } from "../../language/syntax-tree";
import { lvalue } from "../evaluate/assignment-target";
import { callStatement } from "../evaluate/call-statement";
import { evaluate } from "../evaluate/evaluate";
import { called, plain } from "../evaluate/scalar";
import { declareConstant } from "../evaluate/variables";
import type { SessionState, VbaFrame } from "../session-state";
import { coerceNumeric } from "../values/conversions";
import { VbaError, vbaLimitError } from "../values/failures";
import { isObjectValue, type VbaValue } from "../values/vba-value";
import { erase, redim } from "./array-statements";
import type { Blocks, ControlState } from "./control-state";
import { clearErr } from "./err-object";
import { copiedLoops, type Running } from "./run-frame";

/**
 * Picks from the union of statements the one whose `type` is the given literal, so that a helper
 * can take its fields apart without a cast.
 */
type Node<Type extends Statement["type"]> = Extract<Statement, { readonly type: Type }>;

/**
 * `goSub` compares before it pushes, so the stack holds at most 256 entries and the 257th open
 * GoSub throws.
 */
const deepestGoSub = 256;

/** The position to go on at, if it isn't the next one. */
export function runStatement(
  session: SessionState,
  running: Running,
  node: Statement | Declaration,
  position: number,
): number | undefined {
  const { frame, control, program } = running;
  switch (node.type) {
    case "assign":
      return assign(session, node, frame);
    case "invoke":
      callStatement(session, node, frame);
      return undefined;
    case "dim":
      // A Dim that declares no constants does nothing when it is reached.
      if (node.constant) bindConstants(session, node, frame);
      return undefined;
    case "redim":
      for (const item of node.items) redim(session, item, node.preserve, frame);
      return undefined;
    case "erase":
      for (const target of node.targets) erase(session, target, frame);
      return undefined;
    case "onError":
      // Both fields are replaced together, so a mode that comes without a label also drops the
      // label of the previous On Error.
      Object.assign(control, { mode: node.mode, label: node.label });
      clearErr(session.err);
      return undefined;
    case "goto":
      // A label at the very start gives 0, which is a jump as well; what tells "go on" from a jump
      // is `undefined`, not a falsy number.
      return program.labels.get(node.label);
    case "gosub":
      return goSub(running, node.label, position);
    case "computedBranch": {
      const label = chosenLabel(session, node, frame);
      if (label === undefined) return undefined;
      return node.subroutine ? goSub(running, label, position) : program.labels.get(label);
    }
    case "gosubReturn": {
      // Takes the innermost entry, so nested GoSubs return in reverse order. An empty stack means
      // a Return that no GoSub led to, error 3.
      const entry = control.gosub.pop();
      if (!entry) throw new VbaError(3);
      return restore(control, entry);
    }
    case "resume":
      return resume(session, running, node);
    case "raise":
      return raise(session, node.value, frame);
    default:
      return undefined;
  }
}

function assign(
  session: SessionState,
  { target, value: source, objectAssignment: set }: Node<"assign">,
  frame: VbaFrame,
): undefined {
  // The source is worked out before `lvalue` looks for the cell. Calls on the right therefore run
  // before index expressions on the left, and a failing source leaves the target unwritten.
  const value = set ? objectOf(session, source, frame) : plain(session, source, frame);
  lvalue(session, target, frame, { set }).set(value);
}

function objectOf(session: SessionState, node: Expression, frame: VbaFrame): VbaValue {
  const value = called(session, evaluate(session, node, frame), frame);
  if (!isObjectValue(value)) throw new VbaError(424, "Set requires an object.");
  return value;
}

/** Once in a frame. The constants of a module work themselves out. */
function bindConstants(session: SessionState, node: Declaration, frame: VbaFrame): void {
  if (!frame.procedure || frame.constants.has(node)) return;
  for (const item of node.items) declareConstant(session, item, frame);
  // Marked after the loop, so a declaration that throws halfway isn't taken as done and is tried
  // again when it is next reached.
  frame.constants.add(node);
}

function raise(session: SessionState, node: Expression, frame: VbaFrame): never {
  // Error 13 throws number 13 along with the name of the module; Error 0 is no error number and
  // gives error 5 instead.
  const { value: number } = coerceNumeric("long", plain(session, node, frame));
  throw number === 0
    ? new VbaError(5)
    : new VbaError(number, undefined, frame.module.definition.name);
}

// --- Jumps that come back -------------------------------------------------------

function goSub({ program, control }: Running, label: string, position: number) {
  if (control.gosub.length >= deepestGoSub)
    throw vbaLimitError("VBA GoSub return-stack limit reached; no changes were applied.");
  // A GoSub at position 7 stores 8, so that Return doesn't run the GoSub again. The blocks are
  // copied because the subroutine may enter or leave loops of its own.
  control.gosub.push({ position: position + 1, ...savedBlocks(control) });
  return program.labels.get(label);
}

function savedBlocks(control: ControlState): Blocks {
  return {
    loops: copiedLoops(control),
    withs: new Map(control.withs),
    selects: new Map(control.selects),
  };
}

/**
 * The saved maps become the live ones without another copy. That works because an entry is used
 * once: Return pops it, and Resume clears `control.resume`.
 */
function restore(control: ControlState, saved: Blocks & { position: number }): number {
  const { loops, withs, selects, position } = saved;
  Object.assign(control, { loops, withs, selects });
  return position;
}

/** The label at that place, or none when there are fewer. */
function chosenLabel(
  session: SessionState,
  { value, labels }: Node<"computedBranch">,
  frame: VbaFrame,
): string | undefined {
  const { value: place } = coerceNumeric("integer", plain(session, value, frame));
  if (place < 0 || place > 255) throw new VbaError(5);
  // With two labels, 1 and 2 choose them, while 0 reads index -1 and 3 reads index 2. Both of
  // those give `undefined`, and the branch falls through to the next statement.
  return labels[place - 1];
}

function resume(
  session: SessionState,
  { program, control }: Running,
  { mode, label }: Node<"resume">,
): number {
  const point = control.resume;
  // Resume counts only while an error is being handled; anywhere else it is error 20.
  if (!control.handling || !point) throw new VbaError(20);
  const position = restore(control, point);
  // Clearing these makes a second Resume fail until another error has been caught. The GoSub stack
  // is copied, so later pushes don't change the one kept in `point`.
  Object.assign(control, { gosub: [...point.gosub], handling: false, resume: undefined });
  clearErr(session.err);
  if (mode === "next") return point.next;
  // Without Next or a label, the failed instruction itself runs again. The label is known to
  // exist, since `vbaProgram` refuses a body that names a missing one.
  return mode === "label" ? program.labels.get(label!)! : position;
}
