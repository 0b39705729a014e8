// Finds out how high the lines of paragraphs are and where their text stands in them. One
// short sample of each kind is measured, however many paragraphs are of that kind.

import { DOMSerializer, Fragment, type Node } from "@tiptap/pm/model";
import { applyDocumentLineMetrics } from "../../../../print/runtime/line-metrics";
import { besidePage } from "./beside-page";
import { emptyStyle } from "../schema/empty-look";
import { lineKind } from "./line-kind";

/** In a test's page nothing is laid out. */
export const canMeasure = "ResizeObserver" in window;

type Line = {
  height: number; // pixels, without zoom
  offset: number;
};

/** What stands for a paragraph that keeps the lines CSS gives it. */
export type MeasuredLine = Line | undefined;

/** Adds the lines of those kinds among the paragraphs that are not known yet. */
export function learnLines(
  known: Map<string, MeasuredLine>,
  doc: Node,
  blocks: Iterable<Node>,
): void {
  const samples = new Map<string, HTMLElement>();
  for (const block of blocks) {
    const kind = lineKind(block);
    if (!known.has(kind) && !samples.has(kind)) samples.set(kind, sampleOf(block));
  }
  if (samples.size === 0) return;
  const plans = besidePage({ doc }, [...samples.values()], (root) => {
    return applyDocumentLineMetrics({ root, apply: false }).plans ?? [];
  });
  const lines = new Map(
    plans.map(({ paragraph, line, top }) => [paragraph, { height: line, offset: top }]),
  );
  for (const [kind, sample] of samples) known.set(kind, lines.get(sample));
}

/** A short paragraph with the fonts of this one. */
function sampleOf(block: Node): HTMLElement {
  const { schema } = block.type;
  const letters = block.children.map(({ marks }) => schema.text("M", marks));
  const sample = block.copy(Fragment.fromArray(letters));
  const element = DOMSerializer.fromSchema(schema).serializeNode(sample) as HTMLElement;
  element.style.cssText += emptyStyle(block);
  return element;
}
