// Programs: the statements of a body as a flat list of instructions. Jumps are
// positions in the list. Each instruction tells which blocks enclose it, so that a jump
// out of a block ends the block, and where Resume Next goes on when it fails.

import type {
  CaseTest,
  Declaration,
  EachNode,
  Expression,
  ForNode,
  Statement,
} from "../language/syntax-tree";

export type Operation =
  | { readonly op: "nop" }
  | {
      readonly op: "condition";
      readonly value: Expression;
      readonly when: boolean;
      target: number;
    }
  | { readonly op: "jump"; target: number }
  | { readonly op: "selectValue"; readonly id: number; readonly value: Expression }
  | {
      readonly op: "case";
      readonly id: number;
      readonly cases: readonly CaseTest[];
      target: number;
    }
  | { readonly op: "forStart"; readonly id: number; readonly node: ForNode }
  | { readonly op: "eachStart"; readonly id: number; readonly node: EachNode }
  | { readonly op: "forCheck"; readonly id: number; target: number }
  | { readonly op: "forNext"; readonly id: number; target: number }
  | { readonly op: "forEnd"; readonly id: number }
  | { readonly op: "withEnter"; readonly id: number; readonly value: Expression }
  | { readonly op: "withLeave"; readonly id: number }
  | { readonly op: "return" }
  | { readonly op: "statement"; readonly node: Statement | Declaration };

export type Instruction = Operation & {
  readonly line: number;
  readonly withIds: readonly number[]; // outermost first
  readonly loopIds: readonly number[];
  resumeNext: number;
};

export type VbaProgram = {
  readonly code: readonly Instruction[];
  readonly labels: ReadonlyMap<string, number>;
};

export type ProcedureKind = "sub" | "function" | "property";
