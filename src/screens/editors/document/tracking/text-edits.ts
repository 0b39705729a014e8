// Exchanges pieces of text in a document. Positions around and between them stay exact,
// and thousands of pieces cost little more than one.

import { Fragment, Slice, type Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { ReplaceStep, Step, StepMap, StepResult, type Mappable } from "@tiptap/pm/transform";

/**
 * A piece within one paragraph, a paragraph, or all that a cell holds. Content of the same length only
 * looks different.
 */
export type TextEdit = {
  from: number;
  to: number;
  content: readonly Node[];
  /** What counts as touched too: the letter, or the edge of the paragraph, on this side. */
  touches?: "before" | "after";
};

/** With more, it is faster to write the document anew than to change it again and again. */
const fewEdits = 50;

/** The edits come in document order and don't overlap. */
export function editText(tr: Transaction, edits: readonly TextEdit[]): void {
  if (edits.length > fewEdits) {
    tr.step(new TextStep(0, tr.doc.content.size, rewrite(tr.doc, edits), mapOf(edits), edits));
    return;
  }
  // From the last to the first, so that the positions ahead still hold.
  for (const edit of edits.toReversed())
    tr.step(new TextStep(edit.from, edit.to, Fragment.from(edit.content), mapOf([edit]), [edit]));
}

/** Puts blocks in the place of others of the same size. All positions stay, also in undo. */
export function exchangeBlocks(tr: Transaction, from: number, blocks: readonly Node[]): void {
  const content = Fragment.from(blocks);
  tr.step(new TextStep(from, from + content.size, content, StepMap.empty, []));
}

function mapOf(edits: readonly TextEdit[]): StepMap {
  const ranges = edits.flatMap(({ from, to, content, touches }) => {
    const newSize = content.reduce((sum, node) => sum + node.nodeSize, 0);
    const size = to - from;
    if (newSize === size) return [];
    if (!touches) return [from, size, newSize];
    return [touches === "before" ? from - 1 : from, size + 1, newSize + 1];
  });
  return new StepMap(ranges);
}

/** The document's content with all edits, in one pass. */
function rewrite(doc: Node, edits: readonly TextEdit[]): Fragment {
  let next = 0;

  function rewriteContent({ content }: Node, start: number): Fragment {
    const nodes: Node[] = [];
    let done = 0;
    for (; next < edits.length && edits[next]!.to <= start + content.size; next += 1) {
      const edit = edits[next]!;
      nodes.push(...content.cut(done, edit.from - start).content, ...edit.content);
      done = edit.to - start;
    }
    return Fragment.from([...nodes, ...content.cut(done).content]);
  }

  function rewriteBlocks({ content }: Node, start: number): Fragment {
    const nodes: Node[] = [];
    content.forEach((node, offset) => {
      const at = start + offset;
      const { from, to } = edits[next] ?? { from: Infinity, to: Infinity };
      const end = at + node.nodeSize;
      if (from === at && to === end) {
        nodes.push(...edits[next]!.content);
        next += 1;
        return;
      }
      const isWhole = from === at + 1 && to === end - 1;
      const rewriteNode = node.isTextblock || isWhole ? rewriteContent : rewriteBlocks;
      const edited = from < end && rewriteNode(node, at + 1);
      nodes.push(edited ? node.copy(edited) : node);
    });
    return Fragment.from(nodes);
  }

  return rewriteBlocks(doc, 0);
}

/**
 * What a step puts in the place of other text, from the last piece to the first, so that each
 * finds its place in the document before the step. Text that only looks different is none.
 * Nothing for steps that do more than to exchange content.
 */
export function replacements(step: Step, before: Node): ReplaceStep[] | undefined {
  if (step instanceof ReplaceStep) return [step];
  if (!(step instanceof TextStep)) return undefined;
  if (step.edits.length === 0) return [plainStep(step.from, step.to, step.content)];
  return step.edits
    .filter(({ from, to, content }) => letters(content) !== letters(textBetween(before, from, to)))
    .map(({ from, to, content }) => plainStep(from, to, Fragment.from(content)))
    .toReversed();
}

function letters(text: readonly Node[]): string {
  return text.map((node) => node.text ?? (node.isBlock ? node.type.name : "\ufffc")).join("");
}

/** Both positions are in one paragraph. */
export function textBetween(doc: Node, from: number, to: number): readonly Node[] {
  const $from = doc.resolve(from);
  return $from.parent.content.cut($from.parentOffset, $from.parentOffset + to - from).content;
}

/** Replaces a range, and maps positions by what really changed in it. */
class TextStep extends Step {
  constructor(
    readonly from: number,
    readonly to: number,
    readonly content: Fragment,
    readonly changes: StepMap,
    readonly edits: readonly TextEdit[],
  ) {
    super();
  }

  apply(doc: Node): StepResult {
    return StepResult.fromReplace(doc, this.from, this.to, new Slice(this.content, 0, 0));
  }

  override getMap(): StepMap {
    return this.changes;
  }

  invert(doc: Node): Step {
    const { content } = doc.slice(this.from, this.to);
    const to = this.from + this.content.size;
    return new TextStep(this.from, to, content, this.changes.invert(), []);
  }

  map(mapping: Mappable): Step | null {
    const stays = mapping.map(this.from, -1) === this.from && mapping.map(this.to, 1) === this.to;
    return stays ? this : this.#plain().map(mapping);
  }

  toJSON(): unknown {
    return this.#plain().toJSON();
  }

  #plain(): ReplaceStep {
    return plainStep(this.from, this.to, this.content);
  }
}

function plainStep(from: number, to: number, content: Fragment): ReplaceStep {
  return new ReplaceStep(from, to, new Slice(content, 0, 0));
}
