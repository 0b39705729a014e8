// Saves an edited document over the Word file that it was imported from. The content is
// written anew; whatever else the file holds outside Word's own folder comes along:
// properties, data of other programs. So do headers and footers.

import { contentTypeLookup, contentTypesPart } from "../../core/office/content-types";
import type { OfficeFiles } from "../../core/office/office-files";
import { documentPart } from "../../core/office/office-kinds";
import { contentTypesNamespace, NS, parseOfficeXml } from "../../core/office/office-xml";
import { makeRoomForProperties } from "../../core/office/property-records";
import {
  addRelationships,
  officeRelationships,
  relationshipsPart,
  relationshipTarget,
} from "../../core/office/relationships";
import { documentStatePart } from "../../core/office/state-part";
import { packXml } from "../../core/office/xml/write-xml";
import {
  append,
  attribute,
  copyNode,
  createElement,
  elements,
  setAttribute,
  type XmlElement,
} from "../../core/office/xml/xml-tree";
import { aliasKey } from "../../core/office/zip/part-name";
import { documentLayout } from "../model/layout";
import type { RichDocument } from "../model/rich-document";
import { addDocumentState } from "./document-state";
import { keepMargins } from "./keep-margins";

const packageRelationships = relationshipsPart("");

/** The parts to store: those written for the model, joined by what the original has besides. */
export function preserveWordArchive(
  original: OfficeFiles,
  fresh: OfficeFiles,
  model: RichDocument,
): OfficeFiles {
  const result = new Map(fresh);
  keepMargins(result, original, documentLayout(model.layout));
  makeRoomForProperties(result, original);
  const left = new Set([contentTypesPart, packageRelationships, documentStatePart]);
  const carriedOver = [...original.keys()].filter(
    (part) => !part.startsWith("word/") && !left.has(part),
  );
  for (const part of carriedOver) result.set(part, original.get(part)!);
  joinContentTypes(result, original, carriedOver);
  joinPackageRelationships(result, original);
  joinCustomXml(result, original);
  addDocumentState(result, model, { preserveArchive: true });
  return result;
}

/** New extensions are added; where the types of the fresh package differ, the part gets its own. */
function joinContentTypes(
  result: OfficeFiles,
  original: OfficeFiles,
  carriedOver: readonly string[],
): void {
  const types = parseOfficeXml(result.get(contentTypesPart), "Office content types");
  const before = parseOfficeXml(original.get(contentTypesPart), "Office content types");
  const extensionOf = (entry: XmlElement) => attribute(entry, "", "Extension").toLowerCase();
  const known = new Set(elements(types.root).map(extensionOf));
  for (const entry of elements(before.root))
    if (entry.local === "Default" && !known.has(extensionOf(entry)))
      append(types.root, copyNode(entry));

  const typeNow = contentTypeLookup(types);
  const typeBefore = contentTypeLookup(before);
  const own = new Map(
    elements(types.root).map((entry) => [attribute(entry, "", "PartName"), entry]),
  );
  for (const part of carriedOver) {
    const type = typeBefore(part);
    if (!type || type === typeNow(part)) continue;
    const entry = own.get(`/${part}`) ?? createElement(contentTypesNamespace, "Override");
    setAttribute(entry, "", "PartName", `/${part}`);
    setAttribute(entry, "", "ContentType", type);
    append(types.root, entry);
  }
  result.set(contentTypesPart, packXml(types));
}

function joinPackageRelationships(result: OfficeFiles, original: OfficeFiles): void {
  const bytes = original.get(packageRelationships);
  if (!bytes) return;
  const parts = new Set([...result.keys()].map(aliasKey));
  const more = elements(parseOfficeXml(bytes, "Office relationships").root).filter(
    (node) =>
      !attribute(node, "", "Type").endsWith("/officeDocument") &&
      (attribute(node, "", "TargetMode") === "External" || !leadsNowhere(node, parts)),
  );
  joinRelationships(result, "", more.map(copyNode));
}

/** Word refuses a file that names a part which isn't there. */
function leadsNowhere(relationship: XmlElement, parts: ReadonlySet<string>): boolean {
  try {
    return !parts.has(aliasKey(relationshipTarget("", attribute(relationship, "", "Target"))));
  } catch {
    return false; // no name of a part: it stays as strange as it was
  }
}

/** Data that the text is bound to, such as the fields of a form. */
function joinCustomXml(result: OfficeFiles, original: OfficeFiles): void {
  const more: XmlElement[] = [];
  for (const { type, external, target } of officeRelationships(original, documentPart).values()) {
    if (external || !type.endsWith("/customXml")) continue;
    if (!result.has(relationshipTarget(documentPart, target))) continue;
    const attributes = { Id: "rIdPreservedCustomXml", Type: type, Target: target };
    more.push(createElement(NS.package, "Relationship", attributes));
  }
  joinRelationships(result, documentPart, more);
}

/** Leaves out what is there already. */
function joinRelationships(result: OfficeFiles, source: string, more: readonly XmlElement[]): void {
  const part = relationshipsPart(source);
  const document = parseOfficeXml(result.get(part), "Office relationships");
  const content = (node: XmlElement) =>
    JSON.stringify(["Type", "Target"].map((name) => attribute(node, "", name)));
  const known = new Set(elements(document.root).map(content));
  addRelationships(
    document.root,
    more.filter((node) => !known.has(content(node))),
  );
  result.set(part, packXml(document));
}
