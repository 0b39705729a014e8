// Runs a program, instruction by instruction.

import { notBuilt } from "../not-built";
import type { VbaProgram } from "../program";
import { type SessionState, tick, type VbaFrame } from "../session-state";
import { runStatement } from "./statement";

/** So far for simple statements. */
export function runFrame(session: SessionState, program: VbaProgram, frame: VbaFrame): void {
  for (const instruction of program.code) {
    tick(session);
    session.currentLine = instruction.line;
    if (instruction.op === "statement") runStatement(session, instruction.node, frame);
    else notBuilt(`The instruction ${instruction.op}`);
  }
}
