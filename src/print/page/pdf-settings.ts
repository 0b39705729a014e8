// How a print page becomes PDF.

import { paperSize, pdfPaperSize } from "../../core/model/paper";
import type { FullLayout } from "../../documents/model/layout";
import { htmlEscape } from "./html-escape";
import type { PageLook } from "./page-look";
import type { PdfSettings, PrintDocument } from "./print-document";

export function pdfSettings(layout: FullLayout, look: PageLook): PdfSettings {
  const { landscape, top, right, bottom, left, header, footer, pageNumbers } = layout;
  return {
    landscape,
    pageSize: pdfPaperSize(layout.paper),
    printBackground: true,
    margins: { top, right, bottom, left },
    displayHeaderFooter: header !== "" || footer !== "" || pageNumbers,
    headerTemplate: headerFooter(header, false, look),
    footerTemplate: headerFooter(footer, pageNumbers, look),
    generateTaggedPDF: true,
  };
}

/** Paper, margins, header and footer come from the page's own style. */
export function paginatedPdfSettings(layout: FullLayout, look: PageLook): PdfSettings {
  return {
    ...pdfSettings(layout, look),
    margins: { top: 0, right: 0, bottom: 0, left: 0 },
    displayHeaderFooter: false,
    preferCSSPageSize: true,
  };
}

/** The browser fills in both numbers. */
const pageNumber = ` <span class="pageNumber"></span> / <span class="totalPages"></span>`;

function headerFooter(text: string, numbers: boolean, { fontFamily }: PageLook): string {
  const font = htmlEscape(fontFamily("Arial"));
  const style = `font:9pt ${font};color:#596575;width:100%;text-align:center;padding:0 16px`;
  return `<div style="${style}">${htmlEscape(text)}${numbers ? pageNumber : ""}</div>`;
}

/**
 * The settings as the browser takes them. The sides of the paper belong to the page, which
 * keeps them free by itself.
 */
export function browserPdfOptions({ pdfOptions, layout }: PrintDocument) {
  return {
    ...pdfOptions,
    pageSize: paperSize(layout.paper),
    margins: { ...pdfOptions.margins, right: 0, left: 0 },
  };
}
