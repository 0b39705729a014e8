// Turns the statements of a body into a program. Blocks become jumps; the instructions
// inside them carry the numbers of their loops and With blocks.

import type { CaseTest, Declaration, Statement } from "../../language/syntax-tree";
import type { Instruction, Operation, ProcedureKind, VbaProgram } from "../program";
import { vbaFailure } from "../values/failures";

/**
 * Counts instructions, not statements: the jumps, checks and label markers that blocks add use it
 * up too.
 */
const mostInstructions = 100_000;
/**
 * A body starts at depth 0 and each nested one adds 1, so depth 64 passes and 65 throws. This
 * bounds the recursion from `list` through `statement` and `body` back to `list`.
 */
const deepestStatement = 64;

/** Jumps and positions that are known later. */
const open = -1;

/**
 * `exits` gathers the jumps of Exit statements until the end of the loop is known.
 */
type Loop = { readonly kind: "for" | "do"; readonly id: number; readonly exits: Jump[] };
/**
 * The same object that lies in the code, so setting `target` later changes the program in place.
 */
type Jump = Instruction & { target: number };
type Node<Type extends Statement["type"]> = Extract<Statement, { readonly type: Type }>;

/** The blocks around a list of statements. */
type Place = {
  /**
   * Innermost last, as are the loops below.
   */
  readonly withIds: readonly number[];
  readonly loops: readonly Loop[];
  /**
   * The numbers of `loops` in the same order. Instructions store these, while `loops` itself
   * serves to find where an Exit belongs.
   */
  readonly loopIds: readonly number[];
  readonly depth: number;
};

/** Without a kind, the nodes are the declarations of a module. */
export function vbaProgram(
  nodes: readonly (Statement | Declaration)[],
  procedureKind?: ProcedureKind,
): VbaProgram {
  // Each body gets a lowering of its own, so labels and block numbers start afresh and are unique
  // within one program only.
  return new Lowering(procedureKind).program(nodes);
}

/**
 * Goes through the tree once and appends instructions in running order. A jump forward is added
 * with an open target, which the method that added it, or the one closing the block, fills in once
 * the position is reached.
 */
class Lowering {
  private readonly code: Instruction[] = [];
  private readonly labels = new Map<string, number>();
  private readonly references: string[] = [];
  private lastId = 0;
  private line = 0;

  constructor(private readonly procedureKind: ProcedureKind | undefined) {}

  program(nodes: readonly (Statement | Declaration)[]): VbaProgram {
    this.list(nodes, { withIds: [], loops: [], loopIds: [], depth: 0 });
    // Checked at the end because a jump may name a label further down.
    const missing = this.references.find((label) => !this.labels.has(label));
    if (missing !== undefined) throw vbaFailure("VBA label not found: ", missing);
    return { code: this.code, labels: this.labels };
  }

  private list(nodes: readonly (Statement | Declaration)[], place: Place): void {
    if (place.depth > deepestStatement)
      throw vbaFailure(`VBA statement nesting exceeds ${deepestStatement} levels.`);
    for (const node of nodes) {
      const start = this.code.length;
      // Kept because blocks come back here for their bodies: once an inner statement is done, the
      // closing jumps of the block carry the line of the block again.
      const outerLine = this.line;
      this.line = "line" in node ? node.line : 0;
      this.statement(node, place);
      // Where nothing else was set, Resume Next goes on with the next instruction.
      for (let at = start; at < this.code.length; at++)
        if (this.code[at]!.resumeNext === open) this.code[at]!.resumeNext = at + 1;
      this.line = outerLine;
    }
  }

  private body(nodes: readonly Statement[], place: Place): void {
    this.list(nodes, { ...place, depth: place.depth + 1 });
  }

  private add<Op extends Operation>(operation: Op, { withIds, loopIds }: Place): Instruction & Op {
    if (this.code.length >= mostInstructions) throw vbaFailure("VBA procedure is too complex.");
    const place = { line: this.line, withIds, loopIds, resumeNext: open };
    const instruction = { ...operation, ...place } as Instruction & Op;
    this.code.push(instruction);
    return instruction;
  }

  private jump(place: Place): Jump {
    return this.add({ op: "jump", target: open }, place);
  }

  /**
   * The position that the next instruction will get. When a block ends the body, a target set from
   * it lies one past the last instruction.
   */
  private get here(): number {
    return this.code.length;
  }

  private statement(node: Statement | Declaration, place: Place): void {
    switch (node.type) {
      case "label":
        return this.label(node.name, place);
      case "if":
        return this.ifBlock(node, place);
      case "select":
        return this.selectBlock(node, place);
      case "for":
      case "each":
        return this.forLoop(node, place);
      case "do":
        return this.doLoop(node, place);
      case "with":
        return this.withBlock(node, place);
      case "exit":
        return this.exit(node.target, place);
      case "goto":
      case "gosub":
        // Noted for the check in `program`; the break then leads to the shared `add` below, which
        // keeps the node as an ordinary statement.
        this.references.push(node.label);
        break;
      case "onError":
      case "resume":
        // The other modes name no label, so there is nothing to check.
        if (node.mode === "label") this.references.push(node.label!);
        break;
      case "computedBranch":
        this.references.push(...node.labels);
    }
    this.add({ op: "statement", node }, place);
  }

  private label(name: string, place: Place): void {
    if (this.labels.has(name)) throw vbaFailure("Duplicate VBA label ", name);
    this.labels.set(name, this.here);
    // Gives the label an instruction of its own, so that even a label at the very end of a body
    // points at one that exists.
    this.add({ op: "nop" }, place);
  }

  /**
   * `If a Then x Else y` becomes 0 condition, 1 x, 2 jump, 3 y. The condition jumps to 3 when it
   * is false, and the jump at 2 goes to 4, past the block.
   */
  private ifBlock({ branches, otherwise }: Node<"if">, place: Place): void {
    const heads: Jump[] = [];
    const ends: Jump[] = [];
    for (const { condition, body } of branches) {
      const head = this.add(
        { op: "condition", value: condition, when: false, target: open },
        place,
      );
      heads.push(head);
      ends.push(this.branch(head, body, place));
    }
    this.body(otherwise, place);
    this.closeBlock(heads, ends);
  }

  /** The body behind a head that jumps over it. Gives the jump to the end of the block. */
  private branch(head: Jump, body: readonly Statement[], place: Place): Jump {
    this.body(body, place);
    const end = this.jump(place);
    head.target = this.here;
    return end;
  }

  /** A failing head leaves out the whole block. */
  private closeBlock(heads: readonly Instruction[], ends: readonly Jump[]): void {
    for (const head of heads) head.resumeNext = this.here;
    for (const end of ends) end.target = this.here;
  }

  private selectBlock({ value, branches, otherwise }: Node<"select">, place: Place): void {
    const id = ++this.lastId;
    // Counted among the heads so that a failing Select value also skips the whole block, rather
    // than going on to cases that have no value to compare with.
    const heads: Instruction[] = [this.add({ op: "selectValue", id, value }, place)];
    const ends: Jump[] = [];
    for (const { cases, body } of branches) {
      const head = this.caseHead(id, cases, place);
      heads.push(head);
      ends.push(this.branch(head, body, place));
    }
    this.body(otherwise, place);
    this.closeBlock(heads, ends);
  }

  private caseHead(id: number, cases: readonly CaseTest[], place: Place): Jump {
    return this.add({ op: "case", id, cases, target: open }, place);
  }

  private forLoop(node: Node<"for"> | Node<"each">, place: Place): void {
    // For Each is of kind "for" as well, so Exit For leaves either.
    const loop: Loop = { kind: "for", id: ++this.lastId, exits: [] };
    const { id } = loop;
    // The check, the body and the step carry the number of the loop. `forStart` and `forEnd` lie
    // outside it.
    const inside = within(place, loop);
    const start = this.add(
      node.type === "for" ? { op: "forStart", id, node } : { op: "eachStart", id, node },
      place,
    );
    // With one statement as its body, a loop at 0 becomes 0 start, 1 check, 2 body, 3 next, 4 end.
    // `forNext` jumps back to 1, and the check goes to 4 when the loop is over.
    const check = this.here;
    const head = this.add({ op: "forCheck", id, target: open }, inside);
    this.body(node.body, inside);
    this.add({ op: "forNext", id, target: check }, inside);
    // Must come before `forEnd` is added: a finished loop, an Exit For and a failed start all land
    // on that instruction instead of skipping it.
    for (const jump of [head, ...loop.exits]) jump.target = this.here;
    start.resumeNext = this.here;
    this.add({ op: "forEnd", id }, place);
  }

  private doLoop({ before, after, body }: Node<"do">, place: Place): void {
    const loop: Loop = { kind: "do", id: ++this.lastId, exits: [] };
    const start = this.here;
    // A test at the top jumps out, so Until leaves on true and While leaves on false.
    const head =
      before &&
      this.add(
        { op: "condition", value: before.value, when: before.mode === "until", target: open },
        place,
      );
    this.body(body, within(place, loop));
    // A test at the bottom jumps back, so the senses are reversed: While repeats on true and Until
    // on false.
    if (after)
      this.add(
        { op: "condition", value: after.value, when: after.mode === "while", target: start },
        place,
      );
    else this.add({ op: "jump", target: start }, place);
    this.closeBlock(head ? [head] : [], head ? [head, ...loop.exits] : loop.exits);
  }

  private withBlock({ target, body }: Node<"with">, place: Place): void {
    const id = ++this.lastId;
    const enter = this.add({ op: "withEnter", id, value: target }, place);
    const inside = { ...place, withIds: [...place.withIds, id] };
    this.body(body, inside);
    // Leaving still belongs to the block, while entering doesn't, since its object isn't there
    // yet.
    this.add({ op: "withLeave", id }, inside);
    // If the object fails, Resume Next goes on behind `withLeave`, because nothing was entered
    // that could be left.
    enter.resumeNext = this.here;
  }

  private exit(target: Node<"exit">["target"], place: Place): void {
    if (target === "for" || target === "do") {
      // The nearest loop of that kind, not the nearest loop: Exit For within a Do inside a For
      // leaves both.
      const loop = place.loops.findLast(({ kind }) => kind === target);
      if (!loop) throw vbaFailure(`Exit ${target} has no matching loop.`);
      loop.exits.push(this.jump(place));
    } else {
      // The declarations of a module have no kind, so such an Exit is refused there too.
      if (target !== this.procedureKind)
        throw vbaFailure(`Exit ${target} does not match the procedure.`);
      this.add({ op: "return" }, place);
    }
  }
}

/**
 * Builds new lists instead of pushing, so the statements after the loop still see the outer place
 * unchanged.
 */
function within(place: Place, loop: Loop): Place {
  return {
    ...place,
    loops: [...place.loops, loop],
    loopIds: [...place.loopIds, loop.id],
  };
}
