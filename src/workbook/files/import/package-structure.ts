// The worksheets of a workbook package with the parts that hold them, for the import
// and for saves into the package.

import { parseLargeXml } from "../../../core/office/bounded-xml";
import { bookPart, bookRelationshipsPart } from "../../../core/office/edit/open-workbook";
import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { relationshipTarget } from "../../../core/office/relationships";
import {
  attribute,
  descendants,
  elements,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml-tree";

export type PackageStructure = {
  book: XmlDocument;
  rels: XmlDocument; // the relationships of the workbook part
  sheets: PackageSheet[]; // in tab order
};

export type PackageSheet = {
  name: string;
  node: XmlElement; // its entry in the workbook part
  part: string;
  doc: XmlDocument;
};

/** `parsed` spares parsing again what the caller has parsed, by part name. */
export function parts(
  files: OfficeFiles,
  parsed: ReadonlyMap<string, XmlDocument> = new Map(),
): PackageStructure {
  const bookBytes = files.get(bookPart);
  const relsBytes = files.get(bookRelationshipsPart);
  if (!bookBytes || !relsBytes) throw new Error("Unsupported workbook location.");
  const book = parsed.get(bookPart) ?? parseOfficeXml(bookBytes);
  const rels = parsed.get(bookRelationshipsPart) ?? parseOfficeXml(relsBytes);
  const sheets = descendants(book.root, NS.sheet, "sheet").map((node) => {
    const part = worksheetPart(rels, attribute(node, NS.relationship, "id"));
    const bytes = files.get(part);
    if (!bytes) throw new Error("Worksheet content is missing.");
    const doc = parsed.get(part) ?? parseLargeXml(bytes, "Office XML");
    return { name: attribute(node, "", "name"), node, part, doc };
  });
  return { book, rels, sheets };
}

function worksheetPart(rels: XmlDocument, id: string): string {
  const relationship = elements(rels.root).find((each) => attribute(each, "", "Id") === id);
  if (
    !relationship ||
    attribute(relationship, "", "TargetMode") === "External" ||
    !attribute(relationship, "", "Type").endsWith("/worksheet")
  )
    throw new Error("Unsupported worksheet relationship.");
  return relationshipTarget(bookPart, attribute(relationship, "", "Target"));
}
