// Turns the statements of a body into a program.

import type { Declaration, Statement } from "../../language/syntax-tree";
import type { ProcedureKind, VbaProgram } from "../program";

/** So far for simple statements. */
export function vbaProgram(
  nodes: readonly (Statement | Declaration)[],
  _kind?: ProcedureKind,
): VbaProgram {
  const code = nodes.map((node, at) => ({
    op: "statement" as const,
    node,
    line: "line" in node ? node.line : 0,
    withIds: [],
    loopIds: [],
    resumeNext: at + 1,
  }));
  return { code, labels: new Map() };
}
