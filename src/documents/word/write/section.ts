// The page: its size, margins, columns, header and footer.

import { paperSize } from "../../../core/model/paper";
import { documentPart } from "../../../core/office/office-kinds";
import { wordColumnOptions } from "../../model/columns";
import type { FullLayout } from "../../model/layout";
import { paperPixels } from "../../model/paper-pixels";
import { twipsPerPixel } from "../drawings";
import { plainRun, word, wordPart } from "./markup";
import { paragraph } from "./paragraphs";
import { properties } from "./properties";
import type { WordPackage } from "./word-package";

const inches = (length: number) => Math.round(length * 1440);
const usualDistance = 720; // twips from the edge of the page to its header or footer

/** Writes the header and footer as parts, and gives the rest as the section's properties. */
export function writeSection(layout: FullLayout, target: WordPackage): string {
  const { width, height } = paperSize(layout.paper, layout.landscape);
  const { top, right, bottom, left } = layout;
  const { column } = wordColumnOptions(layout);
  return properties("sectPr", {
    headerReference: layout.header ? addMargin("header", headerText(layout), target) : undefined,
    footerReference:
      layout.footer || layout.pageNumbers
        ? addMargin("footer", footerText(layout), target)
        : undefined,
    pgSz: {
      w: inches(width),
      h: inches(height),
      orient: layout.landscape ? "landscape" : undefined,
    },
    pgMar: {
      top: inches(top),
      right: inches(right),
      bottom: inches(bottom),
      left: inches(left),
      header: distanceFromEdge(inches(top)),
      footer: distanceFromEdge(inches(bottom)),
      gutter: 0,
    },
    cols: column && {
      num: column.count,
      space: column.space,
      equalWidth: 1,
      sep: column.separate ? 1 : 0,
    },
  });
}

/** In twips. A header or footer that doesn't begin within the margin would push the text away. */
function distanceFromEdge(margin: number): number {
  return Math.min(usualDistance, Math.round(margin / 2));
}

/** In twips: how wide text and tables may be in one column, and how high a picture. */
export type Room = { width: number; height: number };

export function columnRoom(layout: FullLayout): Room {
  const { width } = paperSize(layout.paper, layout.landscape);
  const room = inches(width - layout.left - layout.right);
  const { count = 1, space = 0 } = wordColumnOptions(layout).column ?? {};
  return {
    width: Math.floor((room - (count - 1) * space) / count),
    height: paperPixels(layout).highestPicture * twipsPerPixel,
  };
}

function addMargin(kind: "header" | "footer", content: string, target: WordPackage): string {
  const name = `${kind}1.xml`;
  target.addWordPart(name, kind, wordPart(kind === "header" ? "hdr" : "ftr", content));
  const id = target.relate(documentPart, { type: kind, target: name });
  return word(`${kind}Reference`, { type: "default", "r:id": id });
}

function headerText({ header }: FullLayout): string {
  return paragraph({}, plainRun(header));
}

/** The number comes last: what stands behind it could not be told from it later. */
function footerText({ footer, pageNumbers }: FullLayout): string {
  const number = pageNumbers ? plainRun("  ") + pageField : "";
  return paragraph({ jc: { val: "center" } }, plainRun(footer) + number);
}

const pageField =
  `<w:r><w:fldChar w:fldCharType="begin"/></w:r>` +
  `<w:r><w:instrText xml:space="preserve">PAGE</w:instrText></w:r>` +
  `<w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>1</w:t></w:r>` +
  `<w:r><w:fldChar w:fldCharType="end"/></w:r>`;
