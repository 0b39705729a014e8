// Blocks that an edit adds to an imported Word file and that bring all of their look along:
// tables, pictures and page breaks. Their pictures and links join those of the file.

import { contentTypesPart } from "../../../core/office/content-types";
import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { contentTypesNamespace, NS, parseOfficeXml } from "../../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../../core/office/relationships";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  attribute,
  createElement,
  elements,
  insertBefore,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { referenceItems } from "../../model/references";
import { paragraphLineSpacing } from "../../model/line-spacing";
import type { BlockNode, ParagraphNode, RichDocumentNode } from "../../model/rich-document";
import { hasPlainDefault } from "../import/tables/table-styles";
import { writeBlocks } from "../write/blocks";
import { ListDefinitions } from "../write/list-definitions";
import { wordPart } from "../write/markup";
import { WordPackage } from "../write/word-package";
import type { Writing } from "../write/writing";
import { NotInPlace, type Editing } from "./editing";
import { relate } from "./add-parts";

export function newElements(
  blocks: BlockNode[],
  { files, room, formatting }: Editing,
): XmlElement[] {
  if (blocks.some(({ type }) => type === "table") && !hasPlainDefault(formatting.styleMap))
    throw new NotInPlace("The file has a look for all tables.");
  const writing: Writing = {
    package: new WordPackage(),
    part: documentPart,
    lists: new ListDefinitions(),
    anchors: new Map(),
    references: referenceItems({ type: "doc", content: blocks }),
    footnotes: [],
    endnotes: [],
    headings: [],
    counts: { textRuns: 0, changes: 0, headings: 0, pictures: 0, contents: 0 },
  };
  const added = fragment(writeBlocks(blocks.map(withFormat), { quotes: 0, ...room }, writing));
  const { lists, footnotes, endnotes, counts } = writing;
  if (!lists.isEmpty || footnotes.length + endnotes.length + counts.headings > 0)
    throw new NotInPlace("Their lists, notes and headings reach beyond them.");

  const parts = writing.package.files();
  const ids = new Map<string, string>();
  for (const [id, { type, external, target }] of officeRelationships(parts, documentPart)) {
    const link = external ? { target, external } : { target: addPicture(files, parts, target) };
    ids.set(id, relate(files, { type, ...link }));
  }
  for (const element of added) renameLinks(element, ids);
  return added;
}

/** Its paragraphs say what they would leave to the defaults of a file of ours. */
function withFormat<Node extends RichDocumentNode>(node: Node): Node {
  const { attrs = {}, content } = node as ParagraphNode;
  if (node.type !== "paragraph")
    return content ? { ...node, content: content.map((part) => withFormat(part)) } : node;
  const { rule, multiple, points } = paragraphLineSpacing(attrs);
  const lines = { lineRule: rule, lineHeight: multiple, lineSpacing: points };
  return { ...node, attrs: { ...attrs, ...lines, textAlign: attrs.textAlign || "left" } };
}

function renameLinks(element: XmlElement, ids: ReadonlyMap<string, string>): void {
  for (const attribute of element.attributes)
    if (attribute.namespace === NS.relationship)
      attribute.value = ids.get(attribute.value) ?? attribute.value;
  for (const part of elements(element)) renameLinks(part, ids);
}

/** Under a name that is free. */
function addPicture(files: OfficeFiles, parts: OfficeFiles, target: string): string {
  const extension = target.slice(target.lastIndexOf(".") + 1);
  let number = 1;
  while (files.has(`word/media/image${number}.${extension}`)) number += 1;
  const name = `media/image${number}.${extension}`;
  files.set(`word/${name}`, parts.get(relationshipTarget(documentPart, target))!);

  const types = parseOfficeXml(files.get(contentTypesPart));
  const isKnown = elements(types.root).some(
    (entry) => attribute(entry, "", "Extension").toLowerCase() === extension,
  );
  if (!isKnown) {
    const ContentType = extension === "png" ? "image/png" : "image/jpeg";
    const entry = createElement(contentTypesNamespace, "Default", {
      Extension: extension,
      ContentType,
    });
    insertBefore(types.root, entry, types.root.children[0]);
    files.set(contentTypesPart, packXml(types));
  }
  return name;
}

/** Markup of ours as elements for another tree. */
export function fragment(markup: string): XmlElement[] {
  return elements(parseOfficeXml(wordPart("body", markup)).root);
}
