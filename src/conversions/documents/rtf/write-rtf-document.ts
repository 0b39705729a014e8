// Writes a document as RTF: its text with simple formatting, tables and lists. The page
// setup, paragraph formats, fonts and colours stay behind; pictures and notes are refused.

import type {
  BlockNode,
  BulletListNode,
  ListItemNode,
  OrderedListNode,
  RichDocument,
} from "../../../documents/model/rich-document";
import { resolveDocumentChanges } from "../../../documents/review/tracked-changes";
import { listIndent, RtfLists } from "./write/rtf-lists";
import { rtfTable } from "./write/rtf-table";
import { cellBody } from "./write/rtf-text";

const header = "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1{\\fonttbl{\\f0 Arial;}}";
const bodyFont = "\\f0\\fs24\n";

/** Tracked changes are accepted. */
export function writeRtfDocument(model: RichDocument): Uint8Array {
  const { doc } = resolveDocumentChanges(model, "accept");
  const writer = new BlockWriter();
  const body = writer.blocks(doc.content);
  return Buffer.from(`${header}${writer.lists.tables()}${bodyFont}${body}${writer.afterTable()}}`);
}

class BlockWriter {
  readonly lists = new RtfLists();
  #endsWithTable = false;

  blocks(nodes: readonly BlockNode[] = []): string {
    return nodes.map((node) => this.#block(node)).join("");
  }

  /** No document may end with a table, and rows without text between them are one table. */
  afterTable(): string {
    return this.#endsWithTable ? "\\pard\\par" : "";
  }

  #block(node: BlockNode): string {
    switch (node.type) {
      case "paragraph":
      case "heading":
        return this.#paragraph("", node);
      case "bulletList":
      case "orderedList":
        return this.#list(node, 0);
      case "blockquote":
        return this.blocks(node.content);
      case "table": {
        const gap = this.afterTable();
        this.#endsWithTable = true;
        return gap + rtfTable(node);
      }
      case "pageBreak":
        this.#endsWithTable = false;
        return "\\pard\\page ";
      default:
        throw new Error(
          "Pictures and referenced objects are not supported for RTF export yet. The original is unchanged.",
        );
    }
  }

  /** An empty one without a node. */
  #paragraph(format: string, node?: BlockNode): string {
    this.#endsWithTable = false;
    return `\\pard ${format}${node ? cellBody([node]) : ""}\\par\n`;
  }

  #list(list: BulletListNode | OrderedListNode, depth: number): string {
    const start = list.type === "orderedList" ? (list.attrs?.start ?? 1) : undefined;
    const id = this.lists.add(depth, start);
    const indent = listIndent(depth);
    const label = `\\ls${id}\\ilvl${depth}\\li${indent}\\fi-360\\tx${indent} `;
    return (list.content ?? []).map((item) => this.#item(item, depth, label)).join("");
  }

  #item({ content = [] }: ListItemNode, depth: number, label: string): string {
    const blocks = content.map((node, i) => {
      switch (node.type) {
        case "paragraph":
        case "heading":
          return this.#paragraph(i === 0 ? label : `\\ls0\\li${listIndent(depth)}\\fi0 `, node);
        case "bulletList":
        case "orderedList":
          return this.#list(node, depth + 1);
        default:
          throw new Error(
            "RTF list items with block objects need a DOCX copy. The original is unchanged.",
          );
      }
    });
    // The item's own label needs a paragraph, also where there is none.
    const hasText = content[0]?.type === "paragraph" || content[0]?.type === "heading";
    return (hasText ? "" : this.#paragraph(label)) + blocks.join("");
  }
}
