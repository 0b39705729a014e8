// The spreadsheet library adds cell metadata that no cell refers to. Files are better without.

import { parseOfficeXml } from "../../../core/office/office-xml";
import type { OfficeFiles } from "../../../core/office/office-files";
import { contentTypesPart } from "../../../core/office/content-types";
import { packXml } from "../../../core/office/xml/write-xml";
import {
  attribute,
  elements,
  removeNode,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { xlsbRecordIds, xlsbRecords } from "./xlsb-records";

const metadata = "xl/metadata.bin";
const relationships = "xl/_rels/workbook.bin.rels";
const worksheet = /^xl\/worksheets\/[^/]+\.bin$/;

/** Takes it out of these parts. Refuses when something needs it. */
export function omitUnusedXlsbMetadata(parts: OfficeFiles): OfficeFiles {
  if (!parts.has(metadata)) return parts;
  for (const [name, part] of parts) {
    if (worksheet.test(name) && usesMetadata(part))
      fail("XLSB export cannot remove referenced cell metadata.");
    if (name.startsWith("xl/externalLinks/")) fail("XLSB export cannot remove external metadata.");
  }
  const related = withoutChildren(parts, relationships, "XLSB metadata relationships", isRelated);
  const declared = withoutChildren(
    parts,
    contentTypesPart,
    "XLSB metadata content type",
    isDeclared,
  );
  if (related !== 1 || declared !== 1) fail("XLSB metadata declarations are incomplete.");
  parts.delete(metadata);
  return parts;
}

function usesMetadata(part: Uint8Array): boolean {
  for (const { id } of xlsbRecords(part))
    if (id === xlsbRecordIds.cellMetadata || id === xlsbRecordIds.valueMetadata) return true;
  return false;
}

/** Gives the number of elements that went. */
function withoutChildren(
  parts: OfficeFiles,
  name: string,
  label: string,
  goes: (element: XmlElement) => boolean,
): number {
  const document = parseOfficeXml(parts.get(name), label);
  const gone = elements(document.root).filter(goes);
  gone.forEach(removeNode);
  parts.set(name, packXml(document));
  return gone.length;
}

function isRelated(element: XmlElement): boolean {
  const target = attribute(element, "", "Target");
  const isMetadata = attribute(element, "", "Type").endsWith("/sheetMetadata");
  const isInside = ["", "Internal"].includes(attribute(element, "", "TargetMode"));
  const isExpected = isMetadata
    ? target === "metadata.bin" && isInside
    : target !== "metadata.bin" && target !== `/${metadata}`;
  if (!isExpected) fail("Unexpected XLSB metadata relationship.");
  return isMetadata;
}

function isDeclared(element: XmlElement): boolean {
  if (attribute(element, "", "PartName") !== `/${metadata}`) return false;
  if (attribute(element, "", "ContentType") !== "application/vnd.ms-excel.sheetMetadata")
    fail("Unexpected XLSB metadata content type.");
  return true;
}

function fail(sentence: string): never {
  throw new Error(`${sentence} Keep the XLSX original.`);
}
