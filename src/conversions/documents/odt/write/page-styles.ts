// Writes the page setup of a document: the one page style of its OpenDocument copy.

import { findPaper } from "../../../../core/model/paper";
import { documentColumns } from "../../../../documents/model/columns";
import { documentLayout, type DocumentLayout } from "../../../../documents/model/layout";
import { masterPage } from "../page-names";
import { namespaceDeclarations, odtPoints } from "../vocabulary";
import { writeOdtText } from "./odt-text";

const pageLayout = "TamwickPageLayout";
const pageNumber = `<text:p><text:page-number text:select-page="current">1</text:page-number></text:p>`;
const separatorLine = `<style:column-sep style:style="solid" style:width="0.5pt" style:height="100%" style:vertical-align="middle" style:color="#000000"/>`;

/** The whole part "styles.xml". */
export function writeOdtPageStyles(given?: DocumentLayout): string {
  const layout = documentLayout(given);
  const { landscape, top, right, bottom, left, header, footer, pageNumbers } = layout;
  const { count, gap, separator } = documentColumns(layout);
  const { widthTwips, heightTwips } = findPaper(layout.paper)!;
  const [width, height] = landscape ? [heightTwips, widthTwips] : [widthTwips, heightTwips];
  // Other programs put header and footer between the margin and the text.
  const topRoom = header ? runningHeight(top) : 0;
  const bottomRoom = footer || pageNumbers ? runningHeight(bottom) : 0;
  const page = [
    `fo:page-width="${odtPoints(width)}" fo:page-height="${odtPoints(height)}"`,
    `style:print-orientation="${landscape ? "landscape" : "portrait"}"`,
    `fo:margin-top="${inches(top - topRoom)}" fo:margin-right="${inches(right)}"`,
    `fo:margin-bottom="${inches(bottom - bottomRoom)}" fo:margin-left="${inches(left)}"`,
  ].join(" ");
  const columns = `<style:columns fo:column-count="${count}" fo:column-gap="${inches(gap)}">${separator ? separatorLine : ""}</style:columns>`;
  const headers =
    running("header", paragraph(header)) +
    running("footer", paragraph(footer) + (pageNumbers ? pageNumber : ""));

  return (
    `<?xml version="1.0"?><office:document-styles${namespaceDeclarations("office", "style", "fo", "text")} office:version="1.2">` +
    `<office:automatic-styles><style:page-layout style:name="${pageLayout}"><style:page-layout-properties ${page}>${columns}</style:page-layout-properties>${runningStyle("header", topRoom)}${runningStyle("footer", bottomRoom)}</style:page-layout></office:automatic-styles>` +
    `<office:master-styles><style:master-page style:name="${masterPage}" style:page-layout-name="${pageLayout}">${headers}</style:master-page></office:master-styles></office:document-styles>`
  );
}

const inches = (length: number) => odtPoints(Math.round(length * 1440));

/** Half of the margin, as in our Word files, or what half an inch leaves of it. */
const runningHeight = (margin: number) => margin - Math.min(0.5, margin / 2);

function runningStyle(place: "header" | "footer", height: number): string {
  return height === 0
    ? ""
    : `<style:${place}-style><style:header-footer-properties fo:min-height="${inches(height)}"/></style:${place}-style>`;
}

function paragraph(text: string): string {
  return text && `<text:p>${writeOdtText(text)}</text:p>`;
}

function running(place: "header" | "footer", paragraphs: string): string {
  return paragraphs && `<style:${place}>${paragraphs}</style:${place}>`;
}
