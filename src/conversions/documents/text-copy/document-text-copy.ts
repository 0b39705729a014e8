// The final text of a document, for formats that hold nothing else. Tracked changes are
// accepted; list labels, notes, contents and sources are written out.

import {
  bibliographyLabel,
  citationLabel,
  noteLabels,
  noteLists,
  referenceItems,
  type ReferenceItems,
  listedHeadings,
} from "../../../documents/model/references";
import type {
  BlockNode,
  InlineNode,
  ListItemNode,
  RichDocument,
  TableRowNode,
} from "../../../documents/model/rich-document";
import { validateRichDocument } from "../../../documents/model/validate";
import { resolveDocumentChanges } from "../../../documents/review/tracked-changes";

export const largestTextCopy = 4 * 1024 * 1024; // characters
const usualTextCopy = 100_000;

// As Word separates them.
const paragraphEnd = "\r";
const lineBreak = "\v";
const pageBreak = "\f";
const cellEnd = "\t";

const step = "  "; // by which lists and quotes are indented

/** Each line ends with a carriage return. Fails for more characters than asked for. */
export function documentTextCopy(
  model: RichDocument,
  { maxCharacters = usualTextCopy } = {},
): string {
  if (!Number.isInteger(maxCharacters) || maxCharacters < 1 || maxCharacters > largestTextCopy)
    throw new Error("Invalid text-copy limit.");
  const { doc } = resolveDocumentChanges(validateRichDocument(model), "accept");
  const references = referenceItems(doc);
  const lines = [
    ...new TextLines(references).of(doc.content, ""),
    ...noteLists(references).flatMap(({ title, notes }) => [
      title,
      ...notes.map(({ label, text }) => `${label} ${oneLine(text)}`),
    ]),
  ];
  const text = lines.map((line) => line + paragraphEnd).join("");
  if (text.length > maxCharacters)
    throw new Error(
      `Export a text copy with up to ${maxCharacters.toLocaleString("en-US")} characters, including paragraph breaks.`,
    );
  return text;
}

const oneLine = (text: string) => text.replace(/\r\n?|\n/g, lineBreak);

/** Numbers the notes in the order in which it meets them. */
class TextLines {
  readonly #references: ReferenceItems;
  #footnotes = 0;
  #endnotes = 0;

  constructor(references: ReferenceItems) {
    this.#references = references;
  }

  of(blocks: readonly BlockNode[] = [], indent: string): string[] {
    return blocks.flatMap((block) => this.#block(block, indent));
  }

  #block(node: BlockNode, indent: string): string[] {
    switch (node.type) {
      case "paragraph":
      case "heading":
      case "codeBlock":
        return [indent + (node.content ?? []).map((inline) => this.#inline(inline)).join("")];
      case "pageBreak":
        return [indent + pageBreak];
      case "horizontalRule":
        return [`${indent}—`];
      case "image":
        return [];
      case "blockquote":
        return this.of(node.content, indent + step);
      case "bulletList":
        return (node.content ?? []).flatMap((item) => this.#item(item, "• ", indent));
      case "orderedList": {
        const start = node.attrs?.start ?? 1;
        return (node.content ?? []).flatMap((item, i) =>
          this.#item(item, `${start + i}. `, indent),
        );
      }
      case "table":
        return (node.content ?? []).map((row) => indent + this.#row(row));
      case "tableOfContents":
        return [`${indent}Contents`, ...this.#contents(node.attrs.levels, indent)];
      case "bibliography":
        return [
          `${indent}References`,
          ...this.#references.citations.map((source) => indent + bibliographyLabel(source)),
        ];
    }
  }

  /** The label takes the place of the first line's own indentation. */
  #item({ content = [] }: ListItemNode, label: string, indent: string): string[] {
    const inner = indent + step;
    const lines = this.of(content, inner);
    const startsWithText = ["paragraph", "heading", "codeBlock"].includes(content[0]?.type ?? "");
    if (!startsWithText) return [indent + label.trimEnd(), ...lines];
    return [indent + label + lines[0]!.slice(inner.length), ...lines.slice(1)];
  }

  #row({ content = [] }: TableRowNode): string {
    return content.map((cell) => this.of(cell.content, "").join(lineBreak)).join(cellEnd);
  }

  #contents(levels: number, indent: string): string[] {
    return listedHeadings(this.#references.headings, levels).map(
      ({ level, title }) => indent + step.repeat(level - 1) + oneLine(title),
    );
  }

  #inline(node: InlineNode): string {
    switch (node.type) {
      case "text":
        return oneLine(node.text);
      case "hardBreak":
        return lineBreak;
      case "footnote":
        return noteLabels.footnote((this.#footnotes += 1));
      case "endnote":
        return noteLabels.endnote((this.#endnotes += 1));
      case "citation":
        return citationLabel(node.attrs);
    }
  }
}
