// How large the page is drawn: as chosen, or as wide as a full screen lets it be.

import { paperSize } from "../../../../core/model/paper";
import type { FullLayout } from "../../../../documents/model/layout";
import type { OpenDocument } from "../open-document";

export const pixelsPerInch = 96;

const besidePage = 32; // pixels that stay free at both sides together
const leastFit = 0.2;
const largestFit = 3;

/** The factor that the page is drawn with. `view.zoom` is only what the user chose. */
export function effectiveZoom({ editor, props, view }: OpenDocument): number {
  if (!props.fullScreen || !view.fitWidth || view.scrollWidth === 0) return view.zoom / 100;
  const { paper, landscape } = editor.state.doc.attrs.pageLayout as FullLayout;
  const width = paperSize(paper, landscape).width * pixelsPerInch;
  return Math.min(Math.max((view.scrollWidth - besidePage) / width, leastFit), largestFit);
}
