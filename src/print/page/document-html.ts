// The content of a word-processing document as HTML, for paper and for exported pages.

import { documentColumns, documentColumnStyle } from "../../documents/model/columns";
import type { FullLayout } from "../../documents/model/layout";
import { ligatureCss } from "../../documents/model/ligatures";
import { itemIndentCss } from "../../documents/model/list-style";
import {
  paragraphLineSpacing,
  paragraphLineStyle,
  type LineSpacingAttributes,
} from "../../documents/model/line-spacing";
import { contentsClass, paragraphBreakCss } from "../../documents/model/page-breaks";
import { paperPixels } from "../../documents/model/paper-pixels";
import { decodeBase64 } from "../../documents/model/pictures/base64";
import { checkPicture } from "../../documents/model/pictures/picture-info";
import {
  bibliographyLabel,
  citationLabel,
  headingBookmark,
  noteLabels,
  noteLists,
  referenceItems,
  type ReferenceItems,
  listedHeadings,
} from "../../documents/model/references";
import type { ReviewDisplay } from "../../documents/model/review-state";
import type {
  CellAttributes,
  ImageAttributes,
  Mark,
  ParagraphAttributes,
  RichDocument,
  RichDocumentNode,
  TableAttributes,
  TableNode,
  TableRowNode,
  TextNode,
  TextStyleAttributes,
} from "../../documents/model/rich-document";
import { contentsIndent, widestPicture } from "../../documents/model/text-look";
import { resolveDocumentChanges } from "../../documents/review/tracked-changes";
import { documentCellPaddingCss } from "../../documents/tables/cell-margins";
import { documentTableColumnPercentages } from "../../documents/tables/column-widths";
import { documentTableCss } from "../../documents/tables/table-style";
import { htmlEscape, preText } from "./html-escape";
import type { PageLook } from "./page-look";
import { plainTextHtml } from "./plain-text-html";

/** The page whose content is written, and how far it has come. */
type Page = {
  look: PageLook;
  display: ReviewDisplay;
  hasColumns: boolean;
  /** A picture is no higher on paper, where it would be cut into pieces. */
  highestPicture: number; // pixels
  references: ReferenceItems;
  footnotes: number; // written so far, like the next
  endnotes: number;
  headings: number;
};

/** By them, a page that opens as a document again knows our tracked changes. */
export const insertedColor = "color:#167047";
export const deletedColor = "color:#a62b36";

/** By it, it also knows our paragraphs, in which all white space counts. */
export const ownParagraph = "data-tamwick-line-rule";

/** Not every program strikes out deletions by itself: 9 days made 12 would read "912 days". */
const deletedStyle = `${deletedColor};text-decoration:line-through`;

/** With its endnotes, and the comments if the review shows them. */
export function documentHtml(document: RichDocument, layout: FullLayout, look: PageLook): string {
  const display = document.review?.display ?? "markup";
  const { doc } = shownDocument(document, display);
  const columns = documentColumns(layout);
  const page: Page = {
    look,
    display,
    hasColumns: columns.count > 1,
    highestPicture: look.isPaper ? paperPixels(layout).highestPicture : Infinity,
    references: referenceItems(doc),
    footnotes: 0,
    endnotes: 0,
    headings: 0,
  };
  const blocks = [
    ...(look.isPaper && doc.content?.[0]?.type === "pageBreak" ? [emptyPage] : []),
    ...blocksHtml(doc.content, page),
    ...notesHtml(page),
    ...commentsHtml(document, page),
  ];
  if (!page.hasColumns) return blocks.join("");
  const { columnCount, columnGap, columnRule } = documentColumnStyle(layout);
  const style = `column-count:${columnCount};column-gap:${columnGap};column-rule:${columnRule}`;
  if (look.isPaper) return pagesInColumns(blocks, style);
  // Some word processors never finish laying out such a page in columns. They pass over this.
  return `<style>@supports (columns:2){.columns{${style}}}</style><div class="columns">${blocks.join("")}</div>`;
}

/**
 * Columns end at a page break: a line between them would go on to the foot of the page.
 */
function pagesInColumns(blocks: readonly string[], style: string): string {
  let html = "";
  let isOpen = false;
  for (const block of blocks) {
    const isInColumns = block !== pageBreak && block !== storedBreak;
    if (isInColumns && !isOpen) html += `<div style="${style}">`;
    if (!isInColumns && isOpen) html += "</div>";
    html += block;
    isOpen = isInColumns;
  }
  return isOpen ? `${html}</div>` : html;
}

/** Changes that the display hides are gone from notes, contents and sources too. */
function shownDocument(document: RichDocument, display: ReviewDisplay): RichDocument {
  if (display === "markup") return document;
  return resolveDocumentChanges(document, display === "final" ? "accept" : "reject");
}

// ── Behind the text ──────────────────────────────────────────────────────────

/** On paper, footnotes stand at the foot of their page. An exported file has no pages. */
function notesHtml({ references, ...page }: Page): string[] {
  const endnotes = references.notes.map(({ number, text }) => ({ label: `${number}.`, text }));
  const lists = page.look.isPaper ? [{ title: "Notes", notes: endnotes }] : noteLists(references);
  const html = lists
    .filter(({ notes }) => notes.length > 0)
    .map(({ title, notes }) => {
      const texts = notes.map(({ label, text }) => `<p>${label} ${lines(text)}</p>`);
      return `<h2>${title}</h2>${texts.join("")}`;
    });
  return html.length > 0 ? newPageSection(html.join(""), page) : [];
}

function commentsHtml({ review }: RichDocument, page: Page): string[] {
  if (page.display !== "markup" || !review?.comments?.length) return [];
  const comments = review.comments.map(({ author, resolved, text }) => {
    const heading = `${htmlEscape(author)}${resolved ? " — Resolved" : ""}`;
    return `<div style="break-inside:avoid"><h3>${heading}</h3><p>${htmlEscape(text)}</p></div>`;
  });
  return newPageSection(`<h1>Comments</h1>${comments.join("")}`, page);
}

function newPageSection(content: string, page: Pick<Page, "look" | "hasColumns">): string[] {
  if (breaksByBlock(page)) return [pageBreak, `<section>${content}</section>`];
  return [`<section style="break-before:page">${content}</section>`];
}

const lines = (text: string) => htmlEscape(text).replaceAll("\n", "<br>");

// ── Page breaks ──────────────────────────────────────────────────────────────

const pageBreak = `<div class="page-break"></div>`;
/** One that the document has itself. */
const storedBreak = `<div class="page-break" data-page-break></div>`;

/** Browsers pass over a page break with nothing before it. */
const emptyPage = "<p><br></p>";

/**
 * Within columns, browsers begin no new page before an element. There an empty block across
 * all columns stands before it and carries the break.
 */
function breaksByBlock({ look, hasColumns }: Pick<Page, "look" | "hasColumns">): boolean {
  return hasColumns && look.isPaper;
}

/** Also when its first paragraph does: a list's mark moves with its text. */
function startsPage({ type, attrs, content }: RichDocumentNode): boolean {
  if ((attrs as ParagraphAttributes | undefined)?.pageBreakBefore) return true;
  const isAround = ["bulletList", "orderedList", "listItem", "blockquote"].includes(type);
  return isAround && content !== undefined && content.length > 0 && startsPage(content[0]);
}

// ── Nodes ────────────────────────────────────────────────────────────────────

/**
 * Each node, and the page breaks between them. `table` has the attributes of the table around
 * them. `hasBreak`: a break stands before them.
 */
function blocksHtml(
  nodes: readonly RichDocumentNode[] | undefined,
  page: Page,
  table?: TableAttributes,
  hasBreak = false,
): string[] {
  const html: string[] = [];
  for (const [i, node] of (nodes ?? []).entries()) {
    const isBroken = hasBreak && i === 0;
    const breaksHere = breaksByBlock(page) && !table && !isBroken && startsPage(node);
    if (breaksHere) html.push(pageBreak);
    html.push(nodeHtml(node, page, table, isBroken || breaksHere));
  }
  return html;
}

const tags = {
  paragraph: "p",
  codeBlock: "pre",
  bulletList: "ul",
  orderedList: "ol",
  listItem: "li",
  blockquote: "blockquote",
  tableRow: "tr",
  tableCell: "td",
  tableHeader: "th",
};

function nodeHtml(
  node: RichDocumentNode,
  page: Page,
  table: TableAttributes | undefined,
  hasBreak: boolean,
): string {
  switch (node.type) {
    case "text":
      return textHtml(node, page);
    case "hardBreak":
      return "<br>";
    case "footnote":
      page.footnotes += 1;
      if (!page.look.isPaper) return `<sup>${noteLabels.footnote(page.footnotes)}</sup>`;
      return `<span class="tamwick-footnote">${lines(node.attrs.text)}</span>`;
    case "endnote":
      page.endnotes += 1;
      return page.look.isPaper
        ? `<sup>[${page.endnotes}]</sup>`
        : `<sup>${noteLabels.endnote(page.endnotes)}</sup>`;
    case "citation":
      return htmlEscape(citationLabel(node.attrs));
    case "bibliography":
      return bibliographyHtml(page);
    case "tableOfContents":
      return contentsHtml(node.attrs.levels, page);
    case "pageBreak":
      return storedBreak;
    case "horizontalRule":
      return "<hr>";
    case "image":
      return pictureHtml(node.attrs, page);
    case "heading":
      return elementHtml(`h${node.attrs?.level ?? 1}`, node, page, { table, hasBreak });
    case "table":
      return elementHtml("table", node, page, { table: node.attrs ?? {}, hasBreak });
    case "paragraph":
    case "codeBlock":
    case "bulletList":
    case "orderedList":
    case "listItem":
    case "blockquote":
    case "tableRow":
    case "tableCell":
    case "tableHeader":
      return elementHtml(tags[node.type], node, page, { table, hasBreak });
    default:
      throw new Error("This document element cannot be printed.");
  }
}

function bibliographyHtml({ references }: Page): string {
  const sources = references.citations.map(
    (source) => `<p>${htmlEscape(bibliographyLabel(source))}</p>`,
  );
  return `<section><h2>References</h2>${sources.join("")}</section>`;
}

function contentsHtml(levels: number, { references }: Page): string {
  const entries = listedHeadings(references.headings, levels).map(
    ({ level, title, href }) =>
      `<p style="margin-left:${(level - 1) * contentsIndent}pt"><a href="#${href}">${htmlEscape(title)}</a></p>`,
  );
  return `<section class="${contentsClass}"><h2>Contents</h2>${entries.join("")}</section>`;
}

function pictureHtml(attrs: ImageAttributes, { highestPicture }: Page): string {
  const { src, alt, textAlign, ...stored } = attrs;
  const own =
    stored.width && stored.height
      ? undefined
      : checkPicture(decodeBase64(src.slice(src.indexOf(",") + 1)));
  const width = stored.width || own!.width;
  const height = stored.height || own!.height;
  const shown = Math.min(widestPicture, width, (highestPicture * width) / height);
  const style = `width:${shown}px;max-width:100%;height:auto;aspect-ratio:${width}/${height}`;
  return `<figure style="text-align:${textAlign || "left"}"><img src="${htmlEscape(src)}" alt="${htmlEscape(alt)}" style="${style}"></figure>`;
}

// ── Text ─────────────────────────────────────────────────────────────────────

function textHtml({ text, marks }: TextNode, page: Page): string {
  let html = plainTextHtml(text);
  for (const mark of marks ?? []) html = markedHtml(html, mark, page);
  return html;
}

/** The first mark ends up innermost. */
function markedHtml(html: string, mark: Mark, { display, look }: Page): string {
  switch (mark.type) {
    case "bold":
      return `<strong>${html}</strong>`;
    case "italic":
      return `<em>${html}</em>`;
    case "underline":
      return `<u>${html}</u>`;
    case "strike":
      return `<s>${html}</s>`;
    case "code":
      return `<code>${html}</code>`;
    case "superscript":
      return `<sup>${html}</sup>`;
    case "subscript":
      return `<sub>${html}</sub>`;
    case "link":
      return `<span class="link">${html}</span>`;
    case "insertion":
      return display === "markup" ? `<ins style="${insertedColor}">${html}</ins>` : html;
    case "deletion":
      return display === "markup" ? `<del style="${deletedStyle}">${html}</del>` : html;
    case "comment":
      return display === "markup" ? `<mark>${html}</mark>` : html;
    case "textStyle":
      return `<span style="${htmlEscape(textStyle(mark.attrs ?? {}, look))}">${html}</span>`;
  }
}

function textStyle(attrs: TextStyleAttributes, { fontFamily }: PageLook): string {
  const ligatures = ligatureCss(attrs.ligatures);
  return [
    ligatures && `font-variant-ligatures:${ligatures}`,
    attrs.color && `color:${attrs.color}`,
    attrs.backgroundColor && `background:${attrs.backgroundColor}`,
    attrs.fontSize && `font-size:${attrs.fontSize}`,
    attrs.fontFamily && `font-family:${fontFamily(attrs.fontFamily)}`,
  ]
    .filter(Boolean)
    .join(";");
}

// ── Elements ─────────────────────────────────────────────────────────────────

type Around = {
  table: TableAttributes | undefined;
  hasBreak: boolean;
};

function elementHtml(tag: string, node: RichDocumentNode, page: Page, around: Around): string {
  const attributes = elementAttributes(node, page);
  const style = htmlEscape(elementStyle(node, page, around).join(";"));
  const columns = node.type === "table" ? columnGroupHtml(node) : "";
  const blocks = blocksHtml(node.content, page, around.table, around.hasBreak);
  const headings = node.type === "table" ? headingRows(node) : 0;
  const heading = headings > 0 ? `<thead>${blocks.splice(0, headings).join("")}</thead>` : "";
  const html = heading + blocks.join("");
  const content = html + (hasOpenLine(node, html) ? "<br>" : "");
  return `<${tag}${attributes} style="${style}">${columns}${tag === "pre" ? preText(content) : content}</${tag}>`;
}

/** An empty paragraph keeps its line, and so does the end behind a last line break. */
function hasOpenLine({ type, content }: RichDocumentNode, html: string): boolean {
  if (!html && (type === "paragraph" || type === "heading")) return true;
  const last = content?.at(-1);
  return last?.type === "hardBreak" || (last?.type === "text" && last.text.endsWith("\n"));
}

function elementAttributes(node: RichDocumentNode, page: Page): string {
  switch (node.type) {
    case "paragraph":
      return lineRule(node.attrs);
    case "heading":
      page.headings += 1;
      return `${lineRule(node.attrs)} id="${headingBookmark(page.headings)}"`;
    case "orderedList":
      return node.attrs?.start ? ` start="${node.attrs.start}"` : "";
    case "tableCell":
    case "tableHeader":
      return ` colspan="${node.attrs?.colspan || 1}" rowspan="${node.attrs?.rowspan || 1}"`;
    default:
      return "";
  }
}

function lineRule(attrs: LineSpacingAttributes | undefined): string {
  return ` ${ownParagraph}="${paragraphLineSpacing(attrs).rule}"`;
}

function elementStyle(node: RichDocumentNode, page: Page, { table }: Around): string[] {
  const attrs = (node.attrs ?? {}) as ParagraphAttributes;
  const points = (name: string, value: number | null | undefined) =>
    value == null ? [] : [`${name}:${value}pt`];
  return [
    ...(node.type === "table" ? [withoutEnd(documentTableCss(node.attrs))] : []),
    ...(node.type === "tableCell" || node.type === "tableHeader"
      ? [withoutEnd(documentCellPaddingCss(table, node.attrs as CellAttributes))]
      : []),
    ...emptyLineFont(node, page),
    ...(attrs.textAlign ? [`text-align:${attrs.textAlign}`] : []),
    ...lineHeight(node, page),
    ...points("margin-top", attrs.spaceBefore),
    ...points("margin-bottom", attrs.spaceAfter),
    ...points("margin-left", attrs.indentLeft),
    ...points("margin-right", attrs.indentRight),
    ...points("text-indent", attrs.indentFirst),
    ...itemIndentCss(attrs),
    ...(attrs.pageBreakBefore && !breaksByBlock(page) ? ["break-before:page"] : []),
    ...paragraphBreakCss(attrs),
    ...(attrs.widowControl === false ? [] : ["orphans:2;widows:2"]),
  ];
}

const withoutEnd = (declarations: string) => declarations.replace(/;$/, "");

/** It decides how high the line is. */
function emptyLineFont({ type, content, marks }: RichDocumentNode, { look }: Page): string[] {
  if ((type !== "paragraph" && type !== "heading") || content?.length) return [];
  const style = marks?.find((mark) => mark.type === "textStyle");
  const { fontFamily, fontSize } = style?.attrs ?? {};
  return style ? [textStyle({ fontFamily, fontSize }, look)] : [];
}

/** On paper, text without a stored spacing has the lines that the editing page gives it. */
function lineHeight({ type, attrs }: RichDocumentNode, { look }: Page): string[] {
  const spacing = (attrs ?? {}) as LineSpacingAttributes;
  const { lineHeight, lineRule, lineSpacing } = spacing;
  const isStored = [lineHeight, lineRule, lineSpacing].some((value) => value != null);
  const isTextBlock = type === "paragraph" || type === "heading" || type === "codeBlock";
  if (!isStored && !(look.isPaper && isTextBlock)) return [];
  return [paragraphLineStyle(spacing)];
}

/** How many rows stand at the top of each page: none whose cells reach down into the others. */
function headingRows({ content: rows = [] }: TableNode): number {
  const isHeading = ({ content: cells = [] }: TableRowNode) =>
    cells.length > 0 && cells.every(({ type }) => type === "tableHeader");
  const count = rows.findIndex((row) => !isHeading(row));
  const reachesDown = rows
    .slice(0, Math.max(0, count))
    .some(({ content: cells = [] }, i) =>
      cells.some(({ attrs }) => i + (attrs?.rowspan ?? 1) > count),
    );
  return reachesDown ? 0 : Math.max(0, count);
}

function columnGroupHtml(table: TableNode): string {
  const shares = documentTableColumnPercentages(table);
  if (!shares) return "";
  return `<colgroup>${shares.map((share) => `<col style="width:${share}%">`).join("")}</colgroup>`;
}
