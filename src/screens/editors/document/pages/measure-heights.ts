import { besidePage } from "./beside-page";
import type { TextBlockView } from "./text-block-view";

/** In pixels without zoom, at which lines may break elsewhere. */
export function measureHeights(
  surface: HTMLElement,
  blocks: readonly TextBlockView[],
  zoom: number,
): number[] {
  const copies = blocks.map(({ dom }) => dom.cloneNode(true) as HTMLElement);
  return besidePage(surface, copies, (page) => {
    page.style.zoom = `${zoom}`;
    return copies.map((copy) => copy.getBoundingClientRect().height / zoom);
  });
}
