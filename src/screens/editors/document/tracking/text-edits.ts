// Exchanges pieces of text in a document. Positions around and between them stay exact,
// and thousands of pieces cost little more than one.

import { Fragment, Slice, type Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { ReplaceStep, Step, StepMap, StepResult, type Mappable } from "@tiptap/pm/transform";

/** A piece within one paragraph. Content of the same length only looks different. */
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
    tr.step(new TextStep(0, tr.doc.content.size, rewrite(tr.doc, edits), mapOf(edits)));
    return;
  }
  // From the last to the first, so that the positions ahead still hold.
  for (const edit of edits.toReversed())
    tr.step(new TextStep(edit.from, edit.to, Fragment.from(edit.content), mapOf([edit])));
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

  function rewriteText({ content }: Node, start: number): Fragment {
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
      const isEdited = next < edits.length && edits[next]!.from < at + node.nodeSize;
      const edited = isEdited && (node.isTextblock ? rewriteText : rewriteBlocks)(node, at + 1);
      nodes.push(edited ? node.copy(edited) : node);
    });
    return Fragment.from(nodes);
  }

  return rewriteBlocks(doc, 0);
}

/** Replaces a range, and maps positions by what really changed in it. */
class TextStep extends Step {
  constructor(
    readonly from: number,
    readonly to: number,
    readonly content: Fragment,
    readonly changes: StepMap,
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
    return new TextStep(this.from, this.from + this.content.size, content, this.changes.invert());
  }

  map(mapping: Mappable): Step | null {
    const stays = mapping.map(this.from, -1) === this.from && mapping.map(this.to, 1) === this.to;
    return stays ? this : this.#plain().map(mapping);
  }

  toJSON(): unknown {
    return this.#plain().toJSON();
  }

  #plain(): ReplaceStep {
    return new ReplaceStep(this.from, this.to, new Slice(this.content, 0, 0));
  }
}
