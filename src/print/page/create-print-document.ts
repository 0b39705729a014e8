// Makes a print page of any open file.

import type { DocumentModel, TextModel } from "../../core/model/document-model";
import { allAtOnce, type Steps } from "../../core/model/steps";
import { utf8Length } from "../../core/model/text/text-length";
import { documentLayout, type FullLayout } from "../../documents/model/layout";
import type { RichDocument } from "../../documents/model/rich-document";
import { validateRichDocument } from "../../documents/model/validate";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import { documentHtml } from "./document-html";
import { htmlEscape, preText } from "./html-escape";
import { checkPageSize } from "./largest-page";
import { exportLook, paperLook, type PageLook } from "./page-look";
import { paginatedPdfSettings, pdfSettings } from "./pdf-settings";
import { contentId, pagedPrintScript, type PrintDocument } from "./print-document";
import { plainTextHtml } from "./plain-text-html";
import { pageStyles } from "./style-sheet";
import { worksheetHtml, type WorksheetOptions } from "./worksheet-html";

export type PrintPageOptions = WorksheetOptions & {
  title?: string;
  paginate?: boolean; // false for a page that is never divided into pages
  bundledFonts?: boolean; // false for a page that stands alone, as an exported file
};

type Content = {
  html: string;
  layout: FullLayout;
};

const longestTitle = 200; // characters
const mostText = 4 * 1024 * 1024; // bytes

export function createPrintDocument(
  model: DocumentModel,
  options: PrintPageOptions = {},
): PrintDocument {
  return allAtOnce(printDocumentSteps(model, options));
}

/** The same with pauses, for worksheets of thousands of rows. The model must not change meanwhile. */
export function* printDocumentSteps(
  model: DocumentModel,
  options: PrintPageOptions = {},
): Steps<PrintDocument> {
  const { title = "Document", paginate = true, bundledFonts = true } = options;
  const look = bundledFonts ? paperLook : exportLook;
  const content = yield* contentOf(model, options, look);
  const { layout } = content;
  const paginated = paginate && model.kind !== "text";
  const text = look.isPaper ? withSeparateLetters(content.html) : content.html;
  const html = pageHtml({ html: text, layout, title, look, paginated });
  checkPageSize(html);
  return {
    html,
    layout,
    paginated,
    pdfOptions: paginated ? paginatedPdfSettings(layout, look) : pdfSettings(layout, look),
    title: title.slice(0, longestTitle),
  };
}

/** What a document's page shows, for whoever lays it out and doesn't print it. */
export function shownOnPaper(document: RichDocument): { styles: string; html: string } {
  const { html, layout } = documentContent(document, paperLook);
  return {
    styles: pageStyles(layout, paperLook, true),
    html: paginatedHtml(withSeparateLetters(html)),
  };
}

/** The page as a file of its own: an exported HTML document. */
export function exportedHtml(model: DocumentModel): string {
  return createPrintDocument(model, { paginate: false, bundledFonts: false }).html;
}

/**
 * Our fonts have a private number for the glyph of "ﬁ". By that, many programs find no letters
 * in a PDF file that could be copied or searched.
 */
function withSeparateLetters(html: string): string {
  return html.replace(/[\ufb00-\ufb06]/g, (letters) => letters.normalize("NFKC"));
}

function* contentOf(
  model: DocumentModel,
  options: WorksheetOptions,
  look: PageLook,
): Steps<Content> {
  switch (model.kind) {
    case "document":
      return documentContent(model as RichDocument, look);
    case "text":
      return { html: plainHtml(model), layout: documentLayout() };
    case "workbook":
      return yield* worksheetHtml(model as WorkbookModel, options, look);
    default:
      throw new Error("Choose a document or workbook to print.");
  }
}

function documentContent(document: RichDocument, look: PageLook): Content {
  validateRichDocument(document);
  const layout = documentLayout(document.layout);
  return { html: documentHtml(document, layout, look), layout };
}

function plainHtml({ text }: TextModel): string {
  if (typeof text !== "string" || text.includes("\0") || utf8Length(text) > mostText)
    throw new Error("Invalid text document.");
  return `<pre class="plain">${preText(plainTextHtml(text))}</pre>`;
}

type Page = Content & {
  title: string;
  look: PageLook;
  paginated: boolean;
};

function pageHtml({ html, layout, title, look, paginated }: Page): string {
  const policy = `default-src 'none'; ${paginated ? "script-src 'self'; " : ""}style-src 'unsafe-inline'; font-src 'self'; img-src data:; base-uri 'none'; form-action 'none'`;
  return [
    `<!doctype html><html><head><meta charset="utf-8">`,
    `<meta http-equiv="Content-Security-Policy" content="${policy}">`,
    `<title>${htmlEscape(title)}</title>`,
    `<style>${pageStyles(layout, look, paginated)}</style>`,
    paginated ? `<script defer src="./${pagedPrintScript}"></script>` : "",
    `</head><body>`,
    paginated ? paginatedHtml(html) : html,
    `</body></html>`,
  ].join("");
}

const paginatedHtml = (html: string) => `<main id="${contentId}">${html}</main>`;
