// Writes Word 2003 XML by translating the Word package that is written of the document.

import { documentPart } from "../../../core/office/office-kinds";
import { NS } from "../../../core/office/office-xml";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import { elementText } from "../../../core/office/xml/write-xml";
import {
  append,
  attribute,
  child,
  childrenNamed,
  createElement,
  elements,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type {
  NodeType,
  RichDocument,
  RichDocumentNode,
} from "../../../documents/model/rich-document";
import { validateRichDocument } from "../../../documents/model/validate";
import { documentRevisions } from "../../../documents/review/tracked-changes";
import { freshParts } from "../../../documents/word/write-document";
import { assertNothingLost } from "./read-word-xml";
import { translateElement } from "./translate";
import { word2003 } from "./vocabulary";

const largestFile = 10 * 1024 * 1024;

const writable = new Set<NodeType>([
  "doc",
  "paragraph",
  "heading",
  "text",
  "hardBreak",
  "pageBreak",
  "table",
  "tableRow",
  "tableCell",
  "tableHeader",
]);

export function writeWordXmlDocument(model: RichDocument): Uint8Array {
  const { doc, layout, review } = validateRichDocument(model);
  if (!isWritable(doc))
    throw new Error("This document structure is not implemented in Word 2003 XML export.");
  const hasReview = Boolean(review?.comments?.length) || documentRevisions(doc).length > 0;
  if (layout?.header || layout?.footer || layout?.pageNumbers || hasReview)
    throw new Error("Headers, footers and review data are outside this Word XML conversion.");

  const files = freshParts(model, new Date());
  const { root: document } = parseLargeXml(files.get(documentPart), "Word XML export");
  const { root: styles } = parseLargeXml(files.get("word/styles.xml"), "Word XML");
  assertNothingLost(styles);
  const body = child(document, NS.word, "body")!;
  const result = createElement(word2003, "w:wordDocument");
  append(result, stylesWithDefaults(styles), translateElement(body, { to2003: true })!);
  const bytes = Buffer.from(
    `<?xml version="1.0" encoding="UTF-8"?><?mso-application progid="Word.Document"?>${elementText(result)}`,
  );
  if (bytes.length > largestFile)
    throw new Error("The Word XML copy exceeds the 10 MiB import limit.");
  return bytes;
}

function isWritable(node: RichDocumentNode): boolean {
  return writable.has(node.type) && (node.content ?? []).every(isWritable);
}

/** The defaults of the whole document go into "Normal", which says nothing else. */
function stylesWithDefaults(source: XmlElement): XmlElement {
  const translation = { to2003: true, dropStyleMetadata: true };
  const styles = createElement(
    word2003,
    "w:styles",
    {},
    childrenNamed(source, NS.word, "style").map((style) => translateElement(style, translation)!),
  );
  const normal = elements(styles).find((style) => attribute(style, word2003, "default") === "on")!;
  const defaults = child(source, NS.word, "docDefaults");
  for (const name of ["pPr", "rPr"]) {
    const properties = child(child(defaults, NS.word, `${name}Default`), NS.word, name);
    if (properties) append(normal, translateElement(properties, { to2003: true })!);
  }
  return styles;
}
