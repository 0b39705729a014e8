import { DOMSerializer, Fragment, type Node } from "@tiptap/pm/model";
import { revisionTypes } from "../../../../documents/review/tracked-changes";
import { applyDocumentLineMetrics } from "../../../../print/runtime/line-metrics";
import { besidePage } from "./beside-page";
import { lineKind } from "./line-kind";

/** In a test's page nothing is laid out. */
export const canMeasure = "ResizeObserver" in window;

type Line = {
  height: number; // pixels, without zoom
  offset: number;
};

/** What stands for a paragraph that keeps the lines CSS gives it. */
export type MeasuredLine = Line | undefined;

/** In the order of the paragraphs, which have no measured lines yet. */
export function measureLines(
  doc: Node,
  paragraphs: readonly HTMLElement[],
  width?: number,
): MeasuredLine[] {
  return besidePage({ doc, width }, paragraphs, (page) => {
    const { plans = [] } = applyDocumentLineMetrics({ root: page, apply: false });
    const lines = new Map(
      plans.map(({ paragraph, line, top }) => [paragraph, { height: line, offset: top }]),
    );
    return paragraphs.map((paragraph) => lines.get(paragraph));
  });
}

/** Adds the lines of those kinds among the paragraphs that are not known yet. */
export function learnLines(
  known: Map<string, MeasuredLine>,
  doc: Node,
  blocks: Iterable<Node>,
): void {
  const samples = new Map<string, Node>();
  for (const block of blocks) {
    const kind = lineKind(block);
    if (kind !== undefined && !known.has(kind)) samples.set(kind, block);
  }
  if (samples.size === 0) return;
  const lines = measureLines(doc, [...samples.values()].map(sampleOf));
  for (const [i, kind] of [...samples.keys()].entries()) known.set(kind, lines[i]);
}

/** A short paragraph with the lines of this one, where they are all of one kind. */
function sampleOf(block: Node): HTMLElement {
  const letters = block.children
    .filter((node) => node.isText)
    .map((node) => {
      // Even when it is hidden now, others of its kind are not.
      const marks = node.marks.filter(({ type }) => !revisionTypes.has(type.name));
      return node.type.schema.text("M", marks);
    });
  const serializer = DOMSerializer.fromSchema(block.type.schema);
  return serializer.serializeNode(block.copy(Fragment.fromArray(letters))) as HTMLElement;
}
