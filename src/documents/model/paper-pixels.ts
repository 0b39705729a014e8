// The paper as the browser lays it out.

import { paperSize } from "../../core/model/paper";
import type { FullLayout } from "./layout";

const pixelsPerInch = 96;

type PaperPixels = {
  width: number; // of the whole paper, as on the editing page
  textHeight: number; // between the margins
  highestPicture: number; // a higher one would be cut into pieces
};

const aroundPicture = 32;

export function paperPixels({ paper, landscape, top, bottom }: FullLayout): PaperPixels {
  const { width, height } = paperSize(paper, landscape);
  // The browser rounds the height of its pages up to whole pixels.
  const textHeight = Number(((height - top - bottom) * pixelsPerInch).toFixed(3));
  const wholePixels = Math.ceil(textHeight);
  return {
    width: width * pixelsPerInch,
    textHeight: wholePixels,
    highestPicture: wholePixels - aroundPicture,
  };
}
