// Contents and bibliography on the editing page. They list what the document holds at
// every moment, and are drawn again only when that has changed.

import type { Editor } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import type { EditorView, NodeView } from "@tiptap/pm/view";
import { sameValue } from "../../../../core/model/same-value";
import { contentsClass } from "../../../../documents/model/page-breaks";
import { bibliographyLabel, listedHeadings } from "../../../../documents/model/references";
import { contentsIndent } from "../../../../documents/model/text-look";
import { afterFrame } from "../../after-frame";
import { documentSummary, type DocumentSummary } from "../model/document-summary";
import {
  Bibliography as PlainBibliography,
  TableOfContents as PlainTableOfContents,
} from "../schema/references";

type Line = { text: string; level: number };

type ReferenceBlock = {
  className?: string;
  heading: string;
  /** Shown while there are no lines. */
  hint: string;
  lines: (summary: DocumentSummary, block: Node) => Line[];
};

const contents: ReferenceBlock = {
  className: contentsClass,
  heading: "Contents",
  hint: "Add headings to build your contents.",
  lines: ({ headings }, { attrs }) =>
    listedHeadings(headings, attrs.levels).map(({ title, level }) => ({ text: title, level })),
};

const references: ReferenceBlock = {
  heading: "References",
  hint: "Insert citations to build your references.",
  lines: ({ citations }) =>
    citations.map((source) => ({ text: bibliographyLabel(source), level: 1 })),
};

class ReferenceBlockView implements NodeView {
  readonly dom = document.createElement("section");
  readonly #block: ReferenceBlock;
  readonly #editor: Editor;
  readonly #node: Node;
  readonly #heading = document.createElement("h2");
  #lines: Line[] | undefined;

  constructor(block: ReferenceBlock, node: Node, view: EditorView, editor: Editor) {
    this.#block = block;
    this.#node = node;
    this.#editor = editor;
    this.dom.className = "document-reference-block";
    this.dom.contentEditable = "false";
    this.#heading.textContent = block.heading;
    this.#show(view.state.doc);
    editor.on("transaction", this.#follow);
  }

  destroy() {
    this.#editor.off("transaction", this.#follow);
  }

  readonly #follow = afterFrame(() => this.#show(this.#editor.state.doc));

  #show(doc: Node) {
    const { className, hint, lines } = this.#block;
    const shown = lines(documentSummary(doc), this.#node);
    if (sameValue(shown, this.#lines)) return;
    this.#lines = shown;
    if (className) this.dom.classList.toggle(className, shown.length > 0); // paper has no hint
    const before = this.dom.querySelectorAll("p"); // the ends of pages stay with them
    const paragraphs = (shown.length > 0 ? shown : [{ text: hint, level: 1 }]).map((line, i) =>
      paragraph(line, before[i]),
    );
    this.dom.replaceChildren(this.#heading, ...paragraphs);
  }
}

function paragraph(
  { text, level }: Line,
  element: HTMLElement = document.createElement("p"),
): HTMLElement {
  element.textContent = text;
  element.style.marginLeft = `${(level - 1) * contentsIndent}pt`;
  return element;
}

const live = (block: ReferenceBlock) => ({
  addNodeView:
    () =>
    ({ node, view, editor }: { node: Node; view: EditorView; editor: Editor }) =>
      new ReferenceBlockView(block, node, view, editor),
});

export const TableOfContents = PlainTableOfContents.extend(live(contents));
export const Bibliography = PlainBibliography.extend(live(references));
