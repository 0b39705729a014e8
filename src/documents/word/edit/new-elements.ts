// Pictures, page breaks and tables without content that an edit adds to an imported Word file.

import { contentTypesPart } from "../../../core/office/content-types";
import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { contentTypesNamespace, NS, parseOfficeXml } from "../../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../../core/office/relationships";
import { packXml } from "../../../core/office/xml/write-xml";
import { ensureChild } from "../../../core/office/xml/ensure-child";
import { wordOrder } from "../../../core/office/xml/word-order";
import {
  attribute,
  child,
  createElement,
  elements,
  insertBefore,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { BlockNode } from "../../model/rich-document";
import { writeBlocks } from "../write/blocks";
import { wordPart } from "../write/markup";
import type { Room } from "../write/section";
import { WordPackage } from "../write/word-package";
import { writingTo } from "../write/writing";
import { relate } from "./add-parts";

export function newElement(block: BlockNode, room: Room, files: OfficeFiles): XmlElement {
  const target = new WordPackage();
  const [added] = fragment(writeBlocks([block], { quotes: 0, ...room }, writingTo(target)));
  const parts = target.files();
  const ids = new Map<string, string>();
  for (const [id, { type, target }] of officeRelationships(parts, documentPart))
    ids.set(id, relate(files, { type, target: addPicture(files, parts, target) }));
  renameLinks(added, ids);
  return added;
}

export function newTable(markup: string): XmlElement {
  const [added] = fragment(markup);
  // The file's tables may have a look for their first row, or for every other one.
  const format = child(added, NS.word, "tblPr")!;
  ensureChild(format, NS.word, "tblLook", { val: "0600" }, wordOrder.tblPr);
  return added;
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
