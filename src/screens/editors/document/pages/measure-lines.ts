// Measures copies of paragraphs beside the page, so that the page itself is not laid out
// for it.

import { applyDocumentLineMetrics } from "../../../../print/runtime/line-metrics";
import type { Line, TextBlockView } from "./text-block-view";

/** What the copies inherit in the page. */
const inherited = [
  "font-family",
  "font-size",
  "font-weight",
  "font-style",
  "font-stretch",
  "font-variant-ligatures",
  "line-height",
  "letter-spacing",
  "word-spacing",
  "white-space",
  "direction",
  "tab-size",
];

/** In the order of the blocks; nothing for one that keeps the lines CSS gives it. */
export function measureLines(
  surface: HTMLElement,
  blocks: readonly TextBlockView[],
): (Line | undefined)[] {
  // The others are as wide as the page lets them be.
  const widths = blocks.map(({ dom }) =>
    dom.parentElement === surface ? "" : getComputedStyle(dom).width,
  );
  const copies = blocks.map((block, i) => {
    const copy = block.copy();
    copy.style.width = widths[i]!;
    return copy;
  });

  const offScreen = document.createElement("div");
  offScreen.className = surface.closest("[class*=review-display-]")?.className ?? "";
  offScreen.style.cssText =
    "position:fixed;left:-100000px;top:0;visibility:hidden;pointer-events:none";
  offScreen.ariaHidden = "true";
  offScreen.inert = true;
  const page = document.createElement("div");
  page.className = "document-content";
  page.style.width = `${surface.clientWidth}px`;
  const style = getComputedStyle(surface);
  for (const name of inherited) page.style.setProperty(name, style.getPropertyValue(name));
  page.append(...copies);
  offScreen.append(page);
  document.body.append(offScreen);
  try {
    const { plans = [] } = applyDocumentLineMetrics({ root: page, apply: false });
    const lines = new Map(
      plans.map(({ paragraph, line, top }) => [paragraph, { height: line, offset: top }]),
    );
    return copies.map((copy) => lines.get(copy));
  } finally {
    offScreen.remove();
  }
}
