// The paper as the browser lays it out.

import { paperSize } from "../../core/model/paper";
import type { FullLayout } from "./layout";

const pixelsPerInch = 96;

type PaperPixels = {
  width: number; // of the whole paper, as on the editing page
  textHeight: number; // between the margins
  bottom: number; // the margin that leaves so much
  highestPicture: number; // a higher one would be cut into pieces
};

const aroundPicture = 32;

export function paperPixels({ paper, landscape, top, bottom }: FullLayout): PaperPixels {
  const { width, height } = paperSize(paper, landscape);
  const textHeight = Math.ceil(Number(((height - top - bottom) * pixelsPerInch).toFixed(3)));
  return {
    width: width * pixelsPerInch,
    textHeight,
    // The browser rounds margins, and then the height of its pages up to whole pixels. Half a
    // pixel less than those comes out the same, whatever it makes of the margins.
    bottom: (height - top) * pixelsPerInch - textHeight + 0.5,
    highestPicture: textHeight - aroundPicture,
  };
}
