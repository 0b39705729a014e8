// Runs a program in a frame, instruction by instruction: it charges the budget, ends the
// blocks that a jump has left, and hands errors to the frame's On Error.

import type { Instruction, VbaProgram } from "../program";
import { type SessionState, tick, type VbaFrame } from "../session-state";
import { recoverableVbaError } from "../values/failures";
import { openBlocks, ReleaseList } from "./blocks";
import type { ControlState } from "./control-state";
import { execute } from "./execute";

/** What an instruction works on. */
export type Running = {
  readonly program: VbaProgram;
  readonly frame: VbaFrame;
  readonly control: ControlState;
  readonly locks: ReleaseList;
};

export function runFrame(session: SessionState, program: VbaProgram, frame: VbaFrame): void {
  const control: ControlState = {
    mode: "off",
    label: undefined,
    handling: false,
    resume: undefined,
    gosub: [],
    loops: new Map(),
    withs: new Map(),
    selects: new Map(),
  };
  const running = { program, frame, control, locks: new ReleaseList(control) };
  const registers = session.lifecycleEnabled && !session.activeFrames.has(frame);
  if (session.lifecycleEnabled) frame.control = control;
  if (registers) session.activeFrames.add(frame);
  const { currentLine } = session;
  try {
    runInstructions(session, running);
    session.currentLine = currentLine; // the caller goes on where it was
  } finally {
    running.locks.releaseAll();
    frame.control = undefined;
    frame.transients.length = 0;
    if (registers) session.activeFrames.delete(frame);
  }
}

function runInstructions(session: SessionState, running: Running): void {
  const { code } = running.program;
  let position = 0;
  let mayLeaveBlocks = false;
  while (position < code.length) {
    const instruction = code[position]!;
    tick(session);
    if (instruction.line > 0) session.currentLine = instruction.line; // declarations have none
    if (mayLeaveBlocks) leaveBlocks(running, instruction);
    openBlocks(running.frame, running.control, instruction.withIds);
    const next = step(session, running, instruction, position);
    mayLeaveBlocks =
      next !== position + 1 ? isElsewhere(instruction, code[next]) : endsBlock(instruction);
    position = next;
  }
}

/**
 * Whether a jump goes to other blocks. Instructions of the same blocks share their lists, but
 * Return and Resume may also let go of what they come back from.
 */
function isElsewhere(from: Instruction, to: Instruction | undefined): boolean {
  return from.op === "statement" || from.loopIds !== to?.loopIds || from.withIds !== to.withIds;
}

function endsBlock({ op }: Instruction): boolean {
  return op === "forEnd" || op === "withLeave";
}

/** A jump out of a block ends it, and what it locked is free at once. */
function leaveBlocks({ control, locks }: Running, { loopIds, withIds }: Instruction): void {
  for (const id of control.loops.keys()) if (!loopIds.includes(id)) control.loops.delete(id);
  for (const id of control.withs.keys()) if (!withIds.includes(id)) control.withs.delete(id);
  locks.releaseUnused();
}

/** The position to go on at. */
function step(
  session: SessionState,
  running: Running,
  instruction: Instruction,
  position: number,
): number {
  try {
    const next = execute(session, running, instruction, position);
    if (session.lifecycleEnabled) letGo(session, running.frame);
    return next;
  } catch (error) {
    const next = trap(session, running, instruction, position, error);
    if (session.lifecycleEnabled) letGo(session, running.frame);
    return next;
  }
}

/** Objects that only the instruction held are gone now. */
function letGo({ lifecycle }: SessionState, frame: VbaFrame): void {
  frame.transients.length = 0;
  lifecycle.collect();
}

/** Where On Error goes on. An error that it doesn't take passes out of the frame. */
function trap(
  session: SessionState,
  { program, frame, control }: Running,
  { resumeNext }: Instruction,
  position: number,
  failure: unknown,
): number {
  const error = recoverableVbaError(failure, frame.module.definition.name);
  if (!error || control.handling || control.mode === "off") throw failure;
  const { number, message: description, source, helpfile, helpcontext } = error;
  Object.assign(session.err, { number, description, source, helpfile, helpcontext });
  if (control.mode === "next") return resumeNext;
  control.resume = {
    position,
    next: resumeNext,
    loops: copiedLoops(control),
    withs: new Map(control.withs),
    selects: new Map(control.selects),
    gosub: [...control.gosub],
  };
  control.handling = true;
  return program.labels.get(control.label!)!;
}

/** Loops go on changing their state; what is put aside must not. */
export function copiedLoops({ loops }: Pick<ControlState, "loops">): ControlState["loops"] {
  return new Map(Array.from(loops, ([id, state]) => [id, { ...state }]));
}
