// How the page setup of a document looks on the screen.

import { paperSize } from "../../../../core/model/paper";
import { documentFontFamily } from "../../../../documents/model/font-family";
import type { FullLayout } from "../../../../documents/model/layout";
import { ligatureCss } from "../../../../documents/model/ligatures";
import { paperPixels } from "../../../../documents/model/paper-pixels";
import { widestPicture } from "../../../../documents/model/text-look";
import { pixelsPerInch } from "./page-zoom";

/** Pixels between the columns of a page and those of the next one below them. */
const betweenColumns = 24;

export function sheetStyle(layout: FullLayout) {
  const { width, height } = paperSize(layout.paper, layout.landscape);
  const { top, right, bottom, left } = layout;
  return {
    width: `${width * pixelsPerInch}px`,
    minHeight: `${height * pixelsPerInch}px`,
    padding: [top, right, bottom, left].map((margin) => `${margin * pixelsPerInch}px`).join(" "),
    "--tamwick-text-height": `${paperPixels(layout).textHeight}px`,
    "--tamwick-between-columns": `${betweenColumns}px`,
    "--tamwick-widest-picture": `${widestPicture}px`,
    "--tamwick-highest-picture": `${paperPixels(layout).highestPicture}px`,
    ...fontStyle(layout),
  };
}

/** Of text that names no font of its own. */
export function fontStyle({ defaultFont, defaultSize = 12, defaultLigatures }: FullLayout) {
  return {
    fontFamily: documentFontFamily(defaultFont),
    fontSize: `${defaultSize}pt`,
    fontVariantLigatures: ligatureCss(defaultLigatures) ?? "normal",
  };
}
