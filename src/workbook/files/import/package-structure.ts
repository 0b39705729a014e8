// The worksheets of a workbook package with the parts that hold them. Every save begins with
// it, and so does the import: what has no such structure could never be saved.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { relationshipTarget } from "../../../core/office/relationships";
import { bookPart, bookRelationshipsPart } from "../../../core/office/workbooks/open-workbook";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import {
  attribute,
  descendants,
  elements,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";

export type PackageStructure = {
  book: XmlDocument;
  rels: XmlDocument; // the relationships of the workbook part
  sheets: PackageSheet[]; // in tab order
  /** The lists of cells with formulas, each with its part. */
  calculationChains: { relationship: XmlElement; part: string }[];
};

type PackageSheet = {
  name: string;
  node: XmlElement; // its entry in the workbook part
  part: string;
  /** Parses the worksheet, anew each time: never more than one has to fill the memory. */
  doc(): XmlDocument;
};

export function parts(files: OfficeFiles): PackageStructure {
  const bookBytes = files.get(bookPart);
  const relsBytes = files.get(bookRelationshipsPart);
  if (!bookBytes || !relsBytes) throw new Error("Unsupported workbook location.");
  const book = parseOfficeXml(bookBytes);
  const rels = parseOfficeXml(relsBytes);
  const sheets = descendants(book.root, NS.sheet, "sheet").map((node) => {
    const part = worksheetPart(rels, node);
    const bytes = files.get(part);
    if (!bytes) throw new Error("Worksheet content is missing.");
    const doc = () => parseLargeXml(bytes, "Office XML");
    return { name: attribute(node, "", "name"), node, part, doc };
  });
  const calculationChains = elements(rels.root)
    .filter((each) => attribute(each, "", "Type").endsWith("/calcChain"))
    .map((relationship) => ({
      relationship,
      part: relationshipTarget(bookPart, attribute(relationship, "", "Target")),
    }));
  return { book, rels, sheets, calculationChains };
}

/** The part of a worksheet, by its entry in the workbook part. */
export function worksheetPart(rels: XmlDocument, node: XmlElement): string {
  const id = attribute(node, NS.relationship, "id");
  const relationship = elements(rels.root).find((each) => attribute(each, "", "Id") === id);
  if (
    !relationship ||
    attribute(relationship, "", "TargetMode") === "External" ||
    !attribute(relationship, "", "Type").endsWith("/worksheet")
  )
    throw new Error("Unsupported worksheet relationship.");
  return relationshipTarget(bookPart, attribute(relationship, "", "Target"));
}

/** The texts that cells share. Not every program gives the part its usual name. */
export function sharedStringsPart(rels: XmlDocument): string {
  const relationship = elements(rels.root).find((each) =>
    attribute(each, "", "Type").endsWith("/sharedStrings"),
  );
  const target = relationship && attribute(relationship, "", "Target");
  return target ? relationshipTarget(bookPart, target) : "xl/sharedStrings.xml";
}
