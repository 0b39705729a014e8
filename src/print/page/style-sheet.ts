// The styles of print pages.

import { cssPaperSize } from "../../core/model/paper";
import { documentColumns } from "../../documents/model/columns";
import { officeFontCss } from "../../documents/model/font-files";
import type { FullLayout } from "../../documents/model/layout";
import { ligatureCss } from "../../documents/model/ligatures";
import { paragraphLineCss } from "../../documents/model/line-spacing";
import { documentListCss } from "../../documents/model/list-style";
import { pageBreakCss } from "../../documents/model/page-breaks";
import { paperPixels } from "../../documents/model/paper-pixels";
import {
  blockSizesCss,
  codeFont,
  codeSize,
  documentPictureCss,
  documentTextCss,
} from "../../documents/model/text-look";
import type { PageLook } from "./page-look";
import {
  contentId,
  continuedItem,
  crowdedClass,
  cutColumns,
  measuredClass,
  textHeightProperty,
} from "./print-document";

const defaultSize = 12; // points
const faint = "#596575";
const unprintable = 0.25; // inches at the sides of the paper that many printers leave white

export function pageStyles(layout: FullLayout, look: PageLook, isPaginated: boolean): string {
  return [
    look.isPaper ? officeFontCss() : "",
    paragraphLineCss,
    fixedRules(look),
    pageBreakCss("body"),
    documentListCss("body"),
    look.isPaper ? documentTextCss("body") : documentPictureCss("body"),
    bodyRule(layout, look),
    look.isPaper ? "figure{line-height:0}" : "", // it is as high as its picture
    look.isPaper ? marginRules(layout, isPaginated) : "",
    look.isPaper ? columnRules : "",
    isPaginated ? pagedRules(layout, look) : "",
  ].join("\n");
}

function bodyRule(layout: FullLayout, { fontFamily }: PageLook): string {
  const ligatures = ligatureCss(layout.defaultLigatures);
  return `body{font-family:${fontFamily(layout.defaultFont)};font-size:${layout.defaultSize ?? defaultSize}pt;${ligatures ? `font-variant-ligatures:${ligatures};` : ""}}`;
}

function fixedRules({ fontFamily }: PageLook): string {
  const arial = fontFamily("Arial");
  const courier = fontFamily(codeFont);
  return `*{box-sizing:border-box}
html{color:#17233b;background:white}
body{margin:0;font:12pt ${arial};line-height:1.3;overflow-wrap:anywhere}
p{margin:0 0 6pt;white-space:pre-wrap}
h1,h2,h3,h4,h5,h6{color:#152238;margin:12pt 0 6pt}
${blockSizesCss()}
table{border-collapse:collapse;width:100%;margin:0;table-layout:fixed}
td,th{border:var(--word-table-border,1px solid #a9b3c2);padding:0 .5pt;vertical-align:top;white-space:pre-wrap;overflow-wrap:break-word}
.${crowdedClass} :is(td,th){overflow-wrap:anywhere}
th{background:#eef2f8;text-align:left}
thead{display:table-header-group}
figure{margin:8pt 0}
blockquote{border-left:3px solid #b5bfcd;margin:8pt 0;padding-left:12pt}
pre{font:${codeSize}pt ${courier};white-space:pre-wrap;background:#f2f4f7;padding:8pt}
.page-break{break-before:page;break-after:avoid;height:0}
.link{color:#0756b5;text-decoration:underline}
:is(ins,del) *{color:inherit!important}
.sheet td,.sheet th{padding:4pt;line-height:1.25}
.worksheet-print-page{break-after:page;break-inside:avoid}
.worksheet-print-page:last-child{break-after:auto}
.worksheet-print-page tr{break-inside:avoid}
.sheet-title{font-size:16pt;margin:0 0 12pt}
.sheet{font-size:10pt;margin:0}
.sheet td{height:17pt}
.sheet-header{background:#e8edf5;text-align:center;color:${faint}}
.plain{white-space:pre-wrap;font:11pt ${courier};tab-size:8}`;
}

/**
 * The sides of the paper belong to the content: a browser shrinks the whole print until
 * whatever reaches beyond the page's own area fits. What reaches beyond the paper is cut off.
 * Tables would lose words there, or cover the next column: they become narrower instead.
 */
function marginRules(layout: FullLayout, isPaginated: boolean): string {
  const { left, right } = layout;
  const content = isPaginated ? `#${contentId}` : "body";
  const { count, gap } = documentColumns(layout);
  const besideText = count > 1 ? 0 : Math.max(0, right - unprintable);
  const { width, textHeight } = paperPixels(layout);
  return `html{overflow-x:clip;${textHeightProperty}:${textHeight}px}
${inReadingOrder}
${content}{width:${width}px;padding:0 ${right}in 0 ${left}in;overflow-x:clip}
table:not(.sheet){max-width:calc(100% + ${besideText}in)}
:is(td,th) table:not(.sheet){max-width:calc((${textWidth(layout)} - ${(count - 1) * gap}in) / ${count})}`;
}

/**
 * Browsers write text with a position last, which most lines get when they are measured. If
 * program text and contents had none, they would come first in what is copied from a PDF file.
 */
const inReadingOrder = `:is(p,h1,h2,h3,h4,h5,h6,pre):not(.sheet-title){position:relative}`;

const columns = `[style^="column-count"]`;

/**
 * Columns are filled one after the other, which takes a tenth of the time. Only those above
 * something that goes across all of them become equally long: a break, and what ends them. Such
 * columns need marks of lists that float in place of being placed absolutely. On the screen
 * lines are measured, in paragraphs that no column cuts.
 */
const columnRules = `${columns}{column-fill:auto}
${columns}::after{content:"";display:block;column-span:all}
${columns} .page-break{column-span:all}
${columns} :is(td,th){overflow-wrap:anywhere}
${columns} li::before{position:static;float:left;margin-left:-18pt}
@media screen{:not(.${measuredClass})>${columns}{column-count:auto!important}}`;

// ── Paginated pages ──────────────────────────────────────────────────────────

function pagedRules(layout: FullLayout, { fontFamily }: PageLook): string {
  const look = `font:9pt ${fontFamily("Arial")};color:${faint};padding:0 16px`;
  const numbers = layout.pageNumbers ? ` " " counter(page) " / " counter(pages)` : "";
  return `@page{size:${cssPaperSize(layout.paper, layout.landscape)};margin:${layout.top}in 0 ${paperPixels(layout).bottom}px 0;
@top-center{content:${cssText(layout.header)};${look}}
@bottom-center{content:${cssText(layout.footer)}${numbers};${look}}}
#${contentId}{display:none;position:relative}
#${contentId} thead{display:table-row-group;break-inside:avoid;break-after:avoid}
${measuredRules(layout)}
.tamwick-footnotes{position:absolute;left:${layout.left}in;width:${textWidth(layout)};border-top:1px solid #9caaba;padding-top:6pt;background:white}
.tamwick-footnote{font-size:9pt;line-height:1.2;white-space:pre-wrap}
sup.tamwick-footnote-call{position:static;font-size:.7em;vertical-align:super;line-height:0}
.tamwick-footnote-number{font-weight:bold}
.tamwick-contents a{display:flex;justify-content:space-between;color:inherit;text-decoration:none}
.tamwick-contents .tamwick-page-number{flex:none;align-self:flex-end;min-width:2em;text-align:right}
.${cutColumns}::after{content:none!important}
.${continuedItem}::before,.${continuedItem}>:first-child::before{content:none!important}
[data-tamwick-away]{display:none!important}`;
}

/** Pages as columns on the screen, which break where paper does. */
function measuredRules(layout: FullLayout): string {
  const { textHeight } = paperPixels(layout);
  return `#${contentId}.${measuredClass}{height:${textHeight}px;column-count:1;column-gap:10000px;column-fill:auto;overflow:visible}
.${measuredClass} .page-break{break-before:column}`;
}

function textWidth(layout: FullLayout): string {
  return `calc(${paperPixels(layout).width}px - ${layout.left + layout.right}in)`;
}

/** A text in a style sheet. It can't end the style element that it stands in. */
function cssText(text: string): string {
  return JSON.stringify(text.replace(/[\t\r\n\f]/g, " ")).replaceAll("<", "\\3c ");
}
