// Writes a document as an OpenDocument text: its paragraphs, headings and tables with the
// look of their text, lists, and the page setup. Quotes become paragraphs; pictures, notes and
// references stay behind.

import { assertWithinLimits } from "../../../core/office/limits";
import type { OfficeFiles } from "../../../core/office/office-files";
import { writeOfficeArchive, type WritableFiles } from "../../../core/office/zip/write-archive";
import type { BlockNode, InlineNode, RichDocument } from "../../../documents/model/rich-document";
import { resolveDocumentChanges } from "../../../documents/review/tracked-changes";
import { odtAvailableWidth } from "./available-width";
import { odtFirstPageDefinition, odtFirstPageStyle } from "./page-names";
import { namespaceDeclarations } from "./vocabulary";
import { odtListWriter } from "./write/lists";
import { writeOdtPageStyles } from "./write/page-styles";
import { odtTableWriter, type Place } from "./write/tables";
import { odtStyleWriter } from "./write/text-styles";

const mediaType = "application/vnd.oasis.opendocument.text";

const manifest = `<?xml version="1.0"?><manifest:manifest${namespaceDeclarations("manifest")} manifest:version="1.2">${[
  ["/", mediaType],
  ["content.xml", "text/xml"],
  ["styles.xml", "text/xml"],
]
  .map(
    ([path, type]) =>
      `<manifest:file-entry manifest:full-path="${path}" manifest:media-type="${type}"/>`,
  )
  .join("")}</manifest:manifest>`;

/** Tracked changes are accepted. */
export function writeOdtDocument(model: RichDocument): Uint8Array {
  const parts: OfficeFiles = new Map([
    ["content.xml", Buffer.from(contentPart(resolveDocumentChanges(model, "accept")))],
    ["styles.xml", Buffer.from(writeOdtPageStyles(model.layout))],
    ["META-INF/manifest.xml", Buffer.from(manifest)],
  ]);
  assertWithinLimits(parts);
  // Programs know the file by this part: it is the first one, and not compressed.
  const files: WritableFiles = new Map([["mimetype", [Buffer.from(mediaType), { level: 0 }]]]);
  return writeOfficeArchive(new Map([...files, ...parts]));
}

function contentPart({ doc, layout }: RichDocument): string {
  const writer = new BlockWriter();
  const body = writer.blocks(doc.content, {
    availableTwips: odtAvailableWidth(layout),
    firstPage: false,
  });
  const names = namespaceDeclarations("office", "table", "text", "style", "fo", "xlink");
  return `<?xml version="1.0"?><office:document-content${names} office:version="1.2">${writer.styles()}<office:body><office:text>${body}</office:text></office:body></office:document-content>`;
}

class BlockWriter {
  readonly #text = odtStyleWriter();
  readonly #tables = odtTableWriter();
  readonly #lists = odtListWriter();
  #isFirst = true;
  #firstHeading?: number; // its level, where the document begins with one

  /** Complete only once the blocks are written. */
  styles(): string {
    return this.#text.definitions(
      odtFirstPageDefinition(this.#firstHeading) +
        this.#lists.definitions() +
        this.#tables.definitions(),
    );
  }

  blocks(nodes: readonly BlockNode[] = [], place: Place): string {
    return nodes.map((node) => this.#block(node, place)).join("");
  }

  #block(node: BlockNode, place: Place): string {
    switch (node.type) {
      case "paragraph":
      case "codeBlock":
        return this.#paragraph("p", "", node.content);
      case "heading": {
        const { level } = node.attrs;
        if (this.#isFirst) this.#firstHeading = level;
        return this.#paragraph("h", ` text:outline-level="${level}"`, node.content);
      }
      case "table": {
        const firstPage = this.#takeFirst();
        return this.#lists.betweenLists(() =>
          this.#tables.table(node, (inner, where) => this.blocks(inner, where), {
            ...place,
            firstPage,
          }),
        );
      }
      case "bulletList":
      case "orderedList":
        return this.#lists.list(node, ({ content = [] }) => {
          const needsNumber = content[0]?.type === "table"; // which only a paragraph has
          return this.blocks(needsNumber ? [{ type: "paragraph" }, ...content] : content, place);
        });
      case "blockquote":
        return this.blocks(node.content, place);
      case "pageBreak":
      case "horizontalRule":
      case "image":
      case "tableOfContents":
      case "bibliography":
        return "";
    }
  }

  #paragraph(name: "p" | "h", attributes: string, content: readonly InlineNode[] = []): string {
    const style = this.#takeFirst() ? ` text:style-name="${odtFirstPageStyle}"` : "";
    return `<text:${name}${style}${attributes}>${this.#text.inlines(content)}</text:${name}>`;
  }

  /** Whether nothing was written before. */
  #takeFirst(): boolean {
    const isFirst = this.#isFirst;
    this.#isFirst = false;
    return isFirst;
  }
}
