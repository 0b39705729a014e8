// Gives an imported Word file the comments of the edited document: their parts are written
// anew, and the text, which stays as it is, is anchored to them again.

import { contentTypeLookup, contentTypesPart } from "../../../core/office/content-types";
import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import {
  officeRelationships,
  relationshipsPart,
  relationshipTarget,
} from "../../../core/office/relationships";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  attribute,
  childrenNamed,
  createElement,
  descendants,
  elements,
  insertBefore,
  removeNode,
  setAttribute,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { BlockNode, RichDocument } from "../../model/rich-document";
import { reviewDefaults } from "../../review/defaults";
import { shownText } from "../import/word-values";
import { commentAnchors, type CommentAnchors } from "../write/comment-anchors";
import { writeComments } from "../write/comments";
import type { ListDefinition } from "../write/list-definitions";
import { WordPackage } from "../write/word-package";
import { writingTo } from "../write/writing";
import { addType, relate } from "./add-parts";
import { cellsOf, oldBlocks, wordCells } from "./edit-blocks";
import { NotInPlace, type Editing } from "./editing";
import { isTextBlock, type TextBlock } from "./file-blocks";

/** To be called when the blocks of the body are those of the document. */
export function editComments(
  body: XmlElement,
  { files, newLists }: Editing,
  { doc, review }: RichDocument,
): void {
  for (const name of ["commentRangeStart", "commentRangeEnd", "commentReference"])
    for (const old of descendants(body, NS.word, name)) removeAnchor(old);
  const all = reviewDefaults(review);
  const anchors = commentAnchors(doc, all.comments);
  const run = { number: 0 };
  anchorBlocks(body, doc.content ?? [], { anchors, run });
  const fresh = new WordPackage();
  const lists = { add: (list: ListDefinition) => Number(newLists.add(list)) };
  writeComments(all, writingTo(fresh, { lists }));
  replaceParts(files, fresh.files());
}

function removeAnchor(anchor: XmlElement): void {
  const { parent } = anchor;
  removeNode(anchor);
  const isRun = parent?.local === "r";
  if (isRun && elements(parent).every(({ local }) => local === "rPr")) removeNode(parent);
}

// ── In the text ──────────────────────────────────────────────────────────────

/** The runs of the document are counted through all of its text. */
type Anchoring = { anchors: CommentAnchors; run: { number: number } };

function anchorBlocks(
  container: XmlElement,
  blocks: readonly BlockNode[],
  anchoring: Anchoring,
): void {
  for (const { element, leaf } of oldBlocks(container, { saved: blocks, imported: blocks })) {
    const { block } = leaf;
    if (isTextBlock(block)) anchorText(element, block, anchoring);
    if (block.type !== "table") continue;
    const cells = cellsOf(block);
    wordCells(element).forEach((cell, at) =>
      anchorBlocks(cell, cells[at].content ?? [], anchoring),
    );
  }
}

function anchorText(paragraph: XmlElement, block: TextBlock, { anchors, run }: Anchoring): void {
  const parts = elements(paragraph).filter(({ local }) => local !== "pPr");
  const ends = new Map<number, XmlElement>(); // the last part that ends at each letter
  const starts = new Map<number, XmlElement>();
  let length = 0;
  for (const part of parts) {
    const letters = lengthOf(part);
    if (letters === 0) continue;
    starts.set(length, part);
    length += letters;
    ends.set(length, part);
  }

  let offset = 0;
  for (const node of block.content ?? []) {
    const start = offset;
    offset += node.type === "text" ? node.text.length : node.type === "hardBreak" ? 1 : 0;
    if (node.type !== "text") continue;
    const anchor = anchors.get(run.number);
    run.number += 1;
    for (const id of anchor?.starts ?? [])
      insertBefore(paragraph, rangeMark("commentRangeStart", id), placeAt(starts, start));
    for (const id of anchor?.ends.toReversed() ?? []) {
      const last = placeAt(ends, offset);
      const next = paragraph.children[paragraph.children.indexOf(last) + 1];
      const reference = createElement(NS.word, "w:r", {}, [rangeMark("commentReference", id)]);
      insertBefore(paragraph, rangeMark("commentRangeEnd", id), next);
      insertBefore(paragraph, reference, next);
    }
  }
}

function placeAt(places: ReadonlyMap<number, XmlElement>, offset: number): XmlElement {
  const part = places.get(offset);
  if (!part) throw new NotInPlace("A comment begins or ends within a run.");
  return part;
}

function rangeMark(name: string, id: number): XmlElement {
  const mark = createElement(NS.word, `w:${name}`);
  setAttribute(mark, NS.word, "w:id", id);
  return mark;
}

/** In letters, as the import counts them. */
function lengthOf(part: XmlElement): number {
  if (part.local === "t" || part.local === "delText") return shownText(part).length;
  if (["tab", "br", "cr", "softHyphen", "noBreakHyphen"].includes(part.local)) return 1;
  return elements(part).reduce((sum, below) => sum + lengthOf(below), 0);
}

// ── Their parts ──────────────────────────────────────────────────────────────

const isOfComments = (part: string) => /^word\/(_rels\/)?comments[^/]*$/.test(part);

function replaceParts(files: OfficeFiles, fresh: OfficeFiles): void {
  const types = parseOfficeXml(files.get(contentTypesPart));
  for (const entry of elements(types.root))
    if (isOfComments(attribute(entry, "", "PartName").slice(1))) removeNode(entry);
  files.set(contentTypesPart, packXml(types));
  const list = relationshipsPart(documentPart);
  const links = parseOfficeXml(files.get(list) ?? `<Relationships xmlns="${NS.package}"/>`);
  for (const link of childrenNamed(links.root, NS.package, "Relationship"))
    if (isCommentTarget(attribute(link, "", "Target"))) removeNode(link);
  files.set(list, packXml(links));
  for (const part of [...files.keys()].filter(isOfComments)) files.delete(part);

  const typeOf = contentTypeLookup(parseOfficeXml(fresh.get(contentTypesPart)));
  for (const [part, content] of fresh)
    if (isOfComments(part)) {
      files.set(part, content);
      if (part.endsWith(".xml")) addType(files, part, typeOf(part)!);
    }
  for (const { type, target } of officeRelationships(fresh, documentPart).values())
    if (isCommentTarget(target)) relate(files, { type, target });
}

function isCommentTarget(target: string): boolean {
  try {
    return isOfComments(relationshipTarget(documentPart, target));
  } catch {
    return false; // an address
  }
}
