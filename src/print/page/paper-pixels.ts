// The paper as the browser lays it out.

import { paperSize } from "../../core/model/paper";
import type { FullLayout } from "../../documents/model/layout";

const pixelsPerInch = 96;

export type PaperPixels = {
  width: number; // of the whole paper
  textHeight: number; // between the margins
};

/** The browser rounds the sides of its paper up to whole pixels. */
export function paperPixels({ paper, landscape, top, bottom }: FullLayout): PaperPixels {
  const { width, height } = paperSize(paper, landscape);
  return { width: wholePixels(width), textHeight: wholePixels(height - top - bottom) };
}

const wholePixels = (inches: number) => Math.ceil(Number((inches * pixelsPerInch).toFixed(3)));
