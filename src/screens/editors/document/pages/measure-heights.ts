import type { Node } from "@tiptap/pm/model";
import { besidePage } from "./beside-page";

/** In pixels without zoom, at which lines may break elsewhere. */
export function measureHeights(
  doc: Node,
  paragraphs: readonly HTMLElement[],
  width: number,
  zoom: number,
): number[] {
  const copies = paragraphs.map((paragraph) => paragraph.cloneNode(true) as HTMLElement);
  return besidePage({ doc, width, zoom }, copies, () =>
    copies.map((copy) => copy.getBoundingClientRect().height / zoom),
  );
}
