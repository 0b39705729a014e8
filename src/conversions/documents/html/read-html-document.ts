// Reads the text of a web page as a document: paragraphs, headings, simple formatting
// and tables. Everything else is flattened to its text, and what shows no text is left out.

import type {
  BlockNode,
  DocNode,
  InlineNode,
  Mark,
  SimpleMarkType,
  TableNode,
} from "../../../documents/model/rich-document";
import { withoutTextControls } from "../../../documents/model/text-controls";
import { deletedColor, insertedColor, ownParagraph } from "../../../print/page/document-html";
import { htmlAttribute, parseHtml, type HtmlElement, type HtmlNode } from "../../parse-html";
import { webChangesNotice } from "../converted-copy";
import { htmlTableReader, type TablePlace } from "./read-table";
import { TextFlow, type WhiteSpace } from "./text-flow";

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
  "svg",
  "math",
  "template",
  // What they hold is for browsers that don't know them, or suggested while somebody types.
  "video",
  "audio",
  "datalist",
]);

/** Each begins and ends a paragraph, whatever stands around it. */
const blocks = new Set([
  ...["html", "body", "div", "section", "article", "main", "header", "footer", "nav", "aside"],
  ...["p", "pre", "listing", "xmp", "plaintext", "h1", "h2", "h3", "h4", "h5", "h6", "hgroup"],
  ...["ul", "ol", "li", "menu", "dir", "dl", "dt", "dd", "blockquote", "address", "center", "hr"],
  ...["figure", "figcaption", "details", "summary", "dialog", "form", "fieldset", "legend"],
  ...["search", "optgroup", "option"],
]);

/** What they hold belongs to one sentence. */
const phrases = new Set([
  ...["p", "h1", "h2", "h3", "h4", "h5", "h6", "span", "a", "b", "strong", "i", "em", "u", "s"],
  ...["strike", "del", "ins", "sup", "sub", "small", "big", "mark", "code", "kbd", "samp", "var"],
  ...["tt", "q", "cite", "abbr", "dfn", "time", "label"],
]);

/** Of a table, and nothing to see without cells. */
const emptyParts = new Set(["colgroup", "col", "thead", "tbody", "tfoot", "tr"]);

const markOf = new Map<string, SimpleMarkType>([
  ["b", "bold"],
  ["strong", "bold"],
  ["i", "italic"],
  ["em", "italic"],
  ["u", "underline"],
  ["ins", "underline"],
  ["s", "strike"],
  ["strike", "strike"],
  ["del", "strike"],
  ["sup", "superscript"],
  ["sub", "subscript"],
]);

/** Of the tracked changes in our own pages. */
const changeColors = new Map([
  ["ins", insertedColor],
  ["del", deletedColor],
]);

type Options = {
  /** Of a page's text (1/1440 inch): tables are fitted to it. */
  availableTwips?: number;
  /** Takes in what isn't shown as it is, in sentences for the user. */
  notices?: Set<string>;
};

export function readHtmlDocument(
  source: string,
  { availableTwips = 9_360, notices = new Set() }: Options = {},
): DocNode {
  const page = parseHtml(source, { maxNodes: mostParsedNodes });
  const reader = new PageReader(notices);
  return { type: "doc", content: reader.blocks(page, 0, { availableTwips, depth: 0 }) };
}

/** What the elements around a node say of it. */
type Around = {
  marks: readonly Mark[];
  whiteSpace: WhiteSpace;
  level?: number; // of the heading
  isPhrase: boolean;
  place: TablePlace;
};

/** Counts what it reads, over the whole page. */
class PageReader {
  #nodes = 0;
  #text = 0;
  readonly #readTable = htmlTableReader();
  readonly #notices: Set<string>;

  constructor(notices: Set<string>) {
    this.#notices = notices;
  }

  /** What stands in the page or in a cell. */
  blocks(parent: HtmlElement, depth: number, place: TablePlace): BlockNode[] {
    this.#count(depth);
    const whiteSpace = whiteSpaceIn(parent, "none");
    const flow = new BlockFlow();
    for (const node of parent.children)
      this.#read(node, depth + 1, { marks: [], whiteSpace, isPhrase: false, place }, flow);
    flow.endParagraph();
    return flow.blocks;
  }

  #read(node: HtmlNode, depth: number, around: Around, flow: BlockFlow): void {
    if (node.kind === "element") {
      if (isOwnChange(node)) this.#notices.add(webChangesNotice);
      if (leftOut.has(node.name) || isHidden(node)) return;
    }
    this.#count(depth, isFormatting(node) ? 0 : 1);
    if (node.kind === "comment") return;
    if (node.kind === "text") this.#addText(shownText(node.text), around, flow);
    else if (node.name === "br") flow.break();
    else if (node.name === "table") {
      if (hasNoCells(node)) return flow.endParagraph(around.level);
      const cell = (element: HtmlElement, inner: TablePlace) => this.blocks(element, depth, inner);
      flow.addTable(this.#readTable(node, cell, around.place), around);
    } else this.#readElement(node, depth, around, flow);
  }

  #readElement(element: HtmlElement, depth: number, around: Around, flow: BlockFlow): void {
    const { name } = element;
    const isBlock = blocks.has(name);
    const type = isOwnChange(element) ? undefined : markOf.get(name);
    const isNew = type && !around.marks.some((mark) => mark.type === type);
    const inner: Around = {
      ...around,
      marks: isNew ? [...around.marks, { type }] : around.marks,
      whiteSpace: whiteSpaceIn(element, around.whiteSpace),
      isPhrase: phrases.has(name) || (around.isPhrase && !isBlock),
      ...(/^h[1-6]$/.test(name) && { level: Number(name[1]) }),
    };
    if (isBlock) flow.endParagraph(around.level);
    const before = flow.blocks.length;
    for (const child of element.children) this.#read(child, depth + 1, inner, flow);
    if (isBlock) flow.endParagraph(inner.level);
    // A paragraph without text is one, too.
    if (isTextBlock(element) && flow.blocks.length === before) flow.addParagraph([], inner.level);
  }

  #addText(text: string, { marks, whiteSpace }: Around, flow: BlockFlow): void {
    this.#text += text.length;
    if (this.#text > mostText)
      throw new Error(
        "This web document exceeds the editable text limit. The original is unchanged.",
      );
    flow.addText(text, marks, whiteSpace);
  }

  #count(depth: number, nodes = 1) {
    this.#nodes += nodes;
    if (this.#nodes > mostNodes || depth > deepestNode)
      throw new Error("This web document is too complex. The original is unchanged.");
  }
}

/** The blocks of a page or cell so far, and the paragraph that is being read. */
class BlockFlow {
  readonly blocks: BlockNode[] = [];
  readonly #text = new TextFlow();
  /** A table stands behind words of the sentence that is being read. */
  #hasTable = false;

  addText(text: string, marks: readonly Mark[], whiteSpace: WhiteSpace): void {
    if (this.#hasTable && /\S/.test(text))
      throw new Error(
        "This nested HTML table cannot be converted inside inline content. The original is unchanged.",
      );
    this.#text.add(text, marks, whiteSpace);
  }

  break(): void {
    // It ends the line of the table, and begins none.
    if (!this.#hasTable) this.#text.break();
    this.#hasTable = false;
  }

  addTable(table: TableNode, { isPhrase, level }: Around): void {
    const isInSentence = isPhrase && this.#text.hasWords;
    this.endParagraph(level);
    this.blocks.push(table);
    this.#hasTable = isInSentence;
  }

  endParagraph(level?: number): void {
    const content = this.#text.take();
    if (content) this.addParagraph(content, level);
    this.#hasTable = false;
  }

  addParagraph(inline: InlineNode[], level: number | undefined): void {
    const content = inline.length > 0 ? { content: inline } : {};
    this.blocks.push(
      level === undefined
        ? { type: "paragraph", ...content }
        : { type: "heading", attrs: { level }, ...content },
    );
  }
}

const whiteSpaceOf = new Map<string, WhiteSpace>([
  ["normal", "none"],
  ["nowrap", "none"],
  ["pre-line", "lines"],
  ["pre", "all"],
  ["pre-wrap", "all"],
  ["break-spaces", "all"],
]);

/** Our own pages keep it in every paragraph: their style sheet says so. */
function whiteSpaceIn(element: HtmlElement, inherited: WhiteSpace): WhiteSpace {
  const style = htmlAttribute(element, "style") ?? "";
  const value = /(?:^|;)\s*white-space\s*:\s*([a-z-]+)/i.exec(style)?.[1];
  const stated = value && whiteSpaceOf.get(value.toLowerCase());
  if (stated) return stated;
  const isKept =
    ["pre", "textarea", "listing", "xmp", "plaintext"].includes(element.name) ||
    htmlAttribute(element, ownParagraph) !== undefined;
  return isKept ? "all" : inherited;
}

/** Pages that scripts fill are saved with such tables. */
function hasNoCells(part: HtmlElement): boolean {
  return part.children.every(
    (node) => node.kind !== "element" || (emptyParts.has(node.name) && hasNoCells(node)),
  );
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

/** Whether no browser shows it, or a tracked change of one of our own pages deleted it. */
function isHidden(element: HtmlElement): boolean {
  const style = htmlAttribute(element, "style") ?? "";
  return (
    htmlAttribute(element, "hidden") !== undefined ||
    /(?:^|;)\s*display\s*:\s*none\b/i.test(style) ||
    (element.name === "del" && isOwnChange(element))
  );
}

/**
 * Whether one of our own pages marks a tracked change with it. What other pages strike out or
 * underline, such as an old price and the new one, keeps that look.
 */
function isOwnChange(element: HtmlElement): boolean {
  const color = changeColors.get(element.name);
  return color !== undefined && htmlAttribute(element, "style")?.split(";")[0] === color;
}

/** Some programs mark fields with control characters, which no browser shows. */
function shownText(text: string): string {
  return withoutTextControls(text.replaceAll("\f", " "));
}
