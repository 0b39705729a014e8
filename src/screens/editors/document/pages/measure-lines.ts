import { applyDocumentLineMetrics } from "../../../../print/runtime/line-metrics";
import { besidePage } from "./beside-page";
import type { Line, TextBlockView } from "./text-block-view";

/** In the order of the blocks; nothing for one that keeps the lines CSS gives it. */
export function measureLines(
  surface: HTMLElement,
  blocks: readonly TextBlockView[],
): (Line | undefined)[] {
  const widths = blocks.map(({ dom }) =>
    dom.parentElement === surface ? "" : getComputedStyle(dom).width,
  );
  const copies = blocks.map((block, i) => {
    const copy = block.copyWithoutLine();
    copy.style.width = widths[i]!;
    return copy;
  });
  return besidePage(surface, copies, (page) => {
    const { plans = [] } = applyDocumentLineMetrics({ root: page, apply: false });
    const lines = new Map(
      plans.map(({ paragraph, line, top }) => [paragraph, { height: line, offset: top }]),
    );
    return copies.map((copy) => lines.get(copy));
  });
}
