// Reads the text of a web page as a document: paragraphs, headings, simple formatting
// and tables. Everything else is flattened to its text, and what shows no text is left out.

import type {
  BlockNode,
  DocNode,
  InlineNode,
  Mark,
  SimpleMarkType,
} from "../../../documents/model/rich-document";
import { withoutTextControls } from "../../../documents/model/text-controls";
import { deletedColor } from "../../../print/page/document-html";
import { htmlAttribute, parseHtml, type HtmlElement, type HtmlNode } from "../../parse-html";
import { htmlTableReader, type TablePlace } from "./read-table";

const mostNodes = 40_000; // that are read
const mostParsedNodes = 200_000; // with all that is left out, such as scripts and drawings
const deepestNode = 64; // the page itself has depth 0
const mostText = 4 * 1024 * 1024; // characters

const leftOut = new Set([
  "script",
  "style",
  "iframe",
  "object",
  "embed",
  "head",
  "form",
  "svg",
  "math",
  "template",
]);

/** Their children are blocks as well. */
const containers = new Set([
  "html",
  "body",
  "div",
  "section",
  "article",
  "main",
  "li",
  "ul",
  "ol",
  "blockquote",
]);

/** Elsewhere they only begin and end a line, like those that are never blocks here. */
const lines = new Set([
  ...containers,
  ...["p", "pre", "h1", "h2", "h3", "h4", "h5", "h6", "hr", "dl", "dt", "dd", "figure"],
  ...["figcaption", "header", "footer", "nav", "aside", "address", "hgroup", "search", "menu"],
  ...["center", "details", "summary", "dialog", "fieldset", "legend", "option"],
]);

const markOf = new Map<string, SimpleMarkType>([
  ["b", "bold"],
  ["strong", "bold"],
  ["i", "italic"],
  ["em", "italic"],
  ["u", "underline"],
  ["s", "strike"],
  ["sup", "superscript"],
  ["sub", "subscript"],
]);

/** Tables are fitted to the width of a page's text, in twips (1/1440 inch). */
export function readHtmlDocument(source: string, { availableTwips = 9_360 } = {}): DocNode {
  const page = parseHtml(source, { maxNodes: mostParsedNodes });
  return { type: "doc", content: new PageReader().blocks(page, 0, { availableTwips, depth: 0 }) };
}

/** Counts what it reads, over the whole page. */
class PageReader {
  #nodes = 0;
  #text = 0;
  readonly #readTable = htmlTableReader();

  blocks(parent: HtmlElement, depth: number, place: TablePlace): BlockNode[] {
    this.#count(depth);
    const blocks: BlockNode[] = [];
    let loose: InlineNode[] = [];
    const endParagraph = () => {
      const content = withLineBreaks(loose);
      if (content.some(isVisible)) blocks.push({ type: "paragraph", content });
      loose = [];
    };
    for (const node of parent.children) {
      const block = this.#block(node, depth + 1, place);
      if (block) {
        endParagraph();
        blocks.push(...block);
      } else loose.push(...this.#inline(node, depth + 1, []));
    }
    endParagraph();
    return blocks;
  }

  /** Nothing for what stands inside a paragraph. */
  #block(node: HtmlNode, depth: number, place: TablePlace): BlockNode[] | undefined {
    if (node.kind !== "element") return undefined;
    if (node.name === "table") {
      const cell = (element: HtmlElement, inner: TablePlace) => this.blocks(element, depth, inner);
      return [this.#readTable(node, cell, place)];
    }
    if (containers.has(node.name)) return this.blocks(node, depth, place);
    if (!isTextBlock(node)) return undefined;
    const inline = withLineBreaks(this.#inline(node, depth, []));
    const content = inline.length > 0 ? { content: inline } : {};
    return /^h[1-6]$/.test(node.name)
      ? [{ type: "heading", attrs: { level: Number(node.name[1]) }, ...content }]
      : [{ type: "paragraph", ...content }];
  }

  #inline(node: HtmlNode, depth: number, marks: Mark[]): InlineNode[] {
    if (node.kind === "element" && (leftOut.has(node.name) || isDeletedHere(node))) return [];
    this.#count(depth, isFormatting(node) ? 0 : 1);
    if (node.kind === "comment") return [];
    if (node.kind === "text") return this.#textRun(shownText(node.text), marks);
    if (node.name === "br") return [{ type: "hardBreak" }];
    if (node.name === "table")
      throw new Error(
        "This nested HTML table cannot be converted inside inline content. The original is unchanged.",
      );
    const type = markOf.get(node.name);
    const inner = type && !marks.some((mark) => mark.type === type) ? [...marks, { type }] : marks;
    const content = node.children.flatMap((child) => this.#inline(child, depth + 1, inner));
    return lines.has(node.name) ? [lineEdge, ...content, lineEdge] : content;
  }

  #textRun(text: string, marks: Mark[]): InlineNode[] {
    this.#text += text.length;
    if (this.#text > mostText)
      throw new Error(
        "This web document exceeds the editable text limit. The original is unchanged.",
      );
    if (text === "") return [];
    return [{ type: "text", text, ...(marks.length > 0 ? { marks } : {}) }];
  }

  #count(depth: number, nodes = 1) {
    this.#nodes += nodes;
    if (this.#nodes > mostNodes || depth > deepestNode)
      throw new Error("This web document is too complex. The original is unchanged.");
  }
}

/** Where a line begins or ends within a paragraph. */
const lineEdge: InlineNode = { type: "hardBreak" };

/**
 * Breaks lines only where the last word of one and the first of the next would be glued. The
 * break is a character of the text: as a node of its own it would let long pages grow too large.
 */
function withLineBreaks(content: InlineNode[]): InlineNode[] {
  return content.flatMap((node, i) => {
    if (node === lineEdge) return [];
    if (node.type !== "text" || content[i + 1] !== lineEdge || !/\S$/.test(node.text))
      return [node];
    let next = i + 1;
    while (content[next] === lineEdge) next += 1;
    const after = content[next];
    const isGlued = after?.type === "text" && /^\S/.test(after.text);
    return [isGlued ? { ...node, text: `${node.text}\n` } : node];
  });
}

function isTextBlock({ name }: HtmlElement): boolean {
  return /^(p|pre|h[1-6])$/.test(name);
}

/**
 * Whether an element says how one thing in it looks. The two count as one, or our own pages
 * with a look for every other word couldn't be opened.
 */
function isFormatting(node: HtmlNode): boolean {
  return node.kind === "element" && node.children.length === 1 && !isTextBlock(node);
}

/**
 * Whether a tracked change of one of our own pages deleted the text. What other pages strike
 * out, such as an old price, belongs to their text.
 */
function isDeletedHere(element: HtmlElement): boolean {
  const style = element.name === "del" ? htmlAttribute(element, "style") : undefined;
  return style?.split(";")[0] === deletedColor;
}

/** Some programs mark fields with control characters, which no browser shows. */
function shownText(text: string): string {
  return withoutTextControls(text.replaceAll("\f", " "));
}

/** The white space between two blocks is no paragraph. */
function isVisible(node: InlineNode): boolean {
  return node.type === "hardBreak" || (node.type === "text" && /[^ \t\n\r]/.test(node.text));
}
