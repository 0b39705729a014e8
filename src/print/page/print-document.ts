// What is printed: one page of HTML that holds everything but fonts, and how it becomes
// PDF. `createPrintDocument` makes it, a hidden page of the browser shows it, the scripts of
// `print/runtime` lay it out there, and the print job takes the PDF.
//
// What every print page promises:
//
// - Paragraphs and headings whose lines are measured are `p` and `h1` to `h6` elements with
//   `data-tamwick-line-rule`, and have their line height as an inline style.
// - It loads pictures from `data:image/` addresses only, fonts from `./fonts/` and a file
//   name of `officeFontFiles`, and, when it is paginated, the script `./paged-print.js`.
//   `printResourceAllowed` knows these addresses.
//
// What a paginated one promises besides:
//
// - All that is printed stands in the element `#tamwick-print-content`. Paper, margins,
//   header and footer come from its own `@page` rule. It stays hidden until the script shows
//   it: only then are fonts loaded, and the script fails if one of them can't be.
// - Footnotes are `span.tamwick-footnote` where their number belongs. The entries of a table
//   of contents are links in `.tamwick-contents`.
// - A worksheet is the first element in there, with `data-tamwick-sheet-print`: the
//   `WorksheetPrintConfiguration` as JSON. It holds the title and one table, whose rows have
//   `data-print-row` and whose cells `data-print-column`. Each chart is a `figure` behind it.

import type { FullLayout } from "../../documents/model/layout";

export type PrintDocument = {
  html: string; // at most 12 MiB in UTF-8
  layout: FullLayout; // of the paper
  paginated: boolean; // the page lays itself out: wait for its `tamwickPagination`
  pdfOptions: PdfSettings;
  title: string; // at most 200 characters
};

export type PdfSettings = {
  landscape: boolean;
  pageSize: string | { width: number; height: number }; // a paper's name, or upright in inches
  printBackground: true;
  margins: Margins;
  displayHeaderFooter: boolean;
  headerTemplate: string;
  footerTemplate: string;
  generateTaggedPDF: true;
  preferCSSPageSize?: true; // paginated pages only
};

type Margins = { top: number; right: number; bottom: number; left: number }; // in inches

/** The name of the script in a paginated page, beside the page itself. */
export const pagedPrintScript = "paged-print.js";

/** Places in a print page, by which `print/runtime` finds them. */
export const contentId = "tamwick-print-content";
/** With it, the content shows its pages as columns on the screen. */
export const measuredClass = "tamwick-measured";
/** Of the whole page: how high its text may be, in pixels. */
export const textHeightProperty = "--tamwick-text-height";
/** A table with it breaks words in its cells, to be no wider than its place. */
export const crowdedClass = "tamwick-crowded";
/** Of columns that go on with the next page. They are full, and need not be equally long. */
export const cutColumns = "tamwick-cut";
/** Of an item of a list that began on the page before. It has no mark. */
export const continuedItem = "tamwick-continued";

/**
 * How a paginated page was laid out. Its script sets the global `tamwickPagination`, a
 * promise of this, which fails with a sentence for the user.
 */
export type PaginationResult = {
  pages: number; // 1 to 200
  worksheet?: WorksheetPages;
};

export type WorksheetPages = {
  pages: number; // with those of charts
  tablePages: number;
  chartPages: number;
  scale: number; // 0.1 to 4
  across: number; // pages beside one another
  down: number; // pages below one another
};
