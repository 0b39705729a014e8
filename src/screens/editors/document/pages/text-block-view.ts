// Paragraphs and headings on the page. Their lines are measured, and what was found is
// written straight to their elements: as decorations of the toolkit, thousands of them
// would be gone through at every key.

import type { NodeViewRenderer } from "@tiptap/core";
import { Heading as ToolkitHeading } from "@tiptap/extension-heading";
import { Paragraph as ToolkitParagraph } from "@tiptap/extension-paragraph";
import type { Node } from "@tiptap/pm/model";
import type { EditorView, NodeView, ViewMutationRecord } from "@tiptap/pm/view";
import { emptyStyle } from "../schema/empty-look";
import { lineKind } from "./line-kind";
import { canMeasure, learnLines, type MeasuredLine } from "./measure-lines";

/** The paragraphs and headings of one editor. */
type TextBlocks = {
  all: Set<TextBlockView>;
  /** Those whose lines are to be measured. */
  unmeasured: Set<TextBlockView>;
  /** The lines of each kind of paragraph, as far as they are known. */
  lines: Map<string, MeasuredLine>;
  /** Empty elements by their look: copies are made several times as fast as new ones. */
  elements: Map<string, HTMLElement>;
};

const blocksOfViews = new WeakMap<EditorView, TextBlocks>();

export function textBlocks(view: EditorView): TextBlocks {
  const known = blocksOfViews.get(view);
  if (known) return known;
  const blocks: TextBlocks = {
    all: new Set(),
    unmeasured: new Set(),
    lines: new Map(),
    elements: new Map(),
  };
  blocksOfViews.set(view, blocks);
  learnAhead(view, view.state.doc);
  return blocks;
}

/**
 * Measured before they are drawn, thousands of paragraphs begin with the right lines. These are
 * the paragraphs between two positions.
 */
export function learnAhead(view: EditorView, doc: Node, from = 0, to = doc.content.size): void {
  const blocks: Node[] = [];
  doc.nodesBetween(from, to, (node) => {
    if (textBlockTypes.has(node.type.name)) blocks.push(node);
    return !node.isTextblock;
  });
  try {
    if (canMeasure) learnLines(textBlocks(view).lines, doc, blocks);
  } catch {
    // It is tried again when the page stands, and reported then.
  }
}

const textBlockTypes = new Set(["paragraph", "heading"]);

type Attributes = Record<string, string>;

class TextBlockView implements NodeView {
  readonly dom: HTMLElement;
  readonly contentDOM: HTMLElement;
  readonly #blocks: TextBlocks;
  #attributes: Attributes;
  #node: Node;
  #line: MeasuredLine;
  #hasEndlessWord: boolean;

  constructor(view: EditorView, node: Node, attributes: Attributes) {
    this.#attributes = attributes;
    this.#node = node;
    this.#hasEndlessWord = hasEndlessWord(node);
    this.#blocks = textBlocks(view);
    this.#blocks.all.add(this);
    this.#findLine();
    this.dom = this.contentDOM = this.#newElement();
  }

  #findLine() {
    const { lines, unmeasured } = this.#blocks;
    const kind = lineKind(this.#node);
    if (lines.has(kind)) this.#line = lines.get(kind);
    else unmeasured.add(this);
  }

  #newElement(): HTMLElement {
    const { elements } = this.#blocks;
    const attributes = this.#attributes;
    const { type, attrs } = this.#node;
    const tag = type.name === "heading" ? `h${attrs.level}` : "p";
    const own = [emptyStyle(this.#node), this.#line, this.#hasEndlessWord];
    const look = JSON.stringify([tag, attributes, ...own]);
    let element = elements.get(look);
    if (!element) {
      element = document.createElement(tag);
      for (const name in attributes) element.setAttribute(name, attributes[name]!);
      this.#write(element, this.#line);
      elements.set(look, element);
    }
    return element.cloneNode() as HTMLElement;
  }

  get node(): Node {
    return this.#node;
  }

  update(node: Node): boolean {
    const before = this.#node;
    if (node === before) return true;
    if (node.type !== before.type || node.attrs.level !== before.attrs.level) return false;
    this.#node = node;
    const wasEndless = this.#hasEndlessWord;
    this.#hasEndlessWord = hasEndlessWord(node);
    const line = this.#line;
    this.#findLine();
    if (!node.sameMarkup(before)) this.#rewrite();
    else if (
      !isSameLine(line, this.#line) ||
      this.#hasEndlessWord !== wasEndless ||
      emptyStyle(node) !== emptyStyle(before)
    )
      this.#write(this.dom, this.#line);
    return true;
  }

  /** Another element would be laid out from the start. */
  #rewrite() {
    const [, attributes] = this.#node.type.spec.toDOM!(this.#node) as [string, Attributes];
    for (const name in this.#attributes) if (!(name in attributes)) this.dom.removeAttribute(name);
    for (const name in attributes)
      if (attributes[name] !== this.#attributes[name])
        this.dom.setAttribute(name, attributes[name]!);
    this.#attributes = attributes;
    this.#write(this.dom, this.#line);
  }

  /** Without a line, the paragraph has those that CSS gives it. */
  showLine(line: MeasuredLine) {
    const isSame = isSameLine(line, this.#line);
    this.#line = line;
    if (!isSame) this.#write(this.dom, line);
  }

  /** In few steps, as opening a document does it for thousands of paragraphs. */
  #write(element: HTMLElement, line: MeasuredLine) {
    let style = [this.#attributes.style, emptyStyle(this.#node)].filter(Boolean).join(";");
    if (line)
      style += `;--tamwick-line-height:${line.height}px;--tamwick-line-offset:${line.offset}px`;
    if (this.#hasEndlessWord) style += ";word-break:break-all";
    element.setAttribute("style", style);
    if (line || element.className) element.classList.toggle("tamwick-word-line-metrics", !!line);
  }

  /** What is measured is written from outside, and is no edit. */
  ignoreMutation({ type }: ViewMutationRecord): boolean {
    return type === "attributes";
  }

  destroy() {
    this.#blocks.all.delete(this);
    this.#blocks.unmeasured.delete(this);
  }
}

function isSameLine(one: MeasuredLine, other: MeasuredLine): boolean {
  return one?.height === other?.height && one?.offset === other?.offset;
}

const endlessWord = 50_000; // letters

/**
 * Browsers look for the line ends of such a word for minutes, unless any letter may be one.
 * Only files that were made to do harm have them.
 */
function hasEndlessWord(node: Node): boolean {
  if (node.content.size < endlessWord) return false;
  return node.textContent.split(/\s+/).some(({ length }) => length >= endlessWord);
}

const addNodeView = (): NodeViewRenderer => {
  return ({ view, node, HTMLAttributes }) => new TextBlockView(view, node, HTMLAttributes);
};

export const Paragraph = ToolkitParagraph.extend({ addNodeView });
export const Heading = ToolkitHeading.extend({ addNodeView });
