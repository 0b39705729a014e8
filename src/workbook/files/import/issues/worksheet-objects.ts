// Finds what stands on worksheets besides cells: charts, tables, links, pictures,
// notes and whatever programs add as extensions.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../../../core/office/relationships";
import type { OpenSheet } from "../../../../core/office/workbooks/open-workbook";
import {
  attribute,
  descendants,
  elements,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { ImportIssues } from "./import-issues";

/** Names that end in a slash are empty folders, which some programs leave behind. */
const objectPart =
  /^xl\/(?:charts|drawings|pivotTables|pivotCache|tables|externalLinks|activeX|embeddings)\/.*[^/]$/i;
const objectElements = ["legacyDrawing", "tableParts", "extLst", "hyperlinks"];

export function findObjectParts(files: OfficeFiles, issues: ImportIssues): void {
  for (const name of files.keys())
    if (objectPart.test(name) && !isEmptyDrawing(files, name))
      issues.add("charts, tables, or embedded objects");
}

/** `names` are those of all elements in the worksheet. */
export function findWorksheetObjects(
  files: OfficeFiles,
  { part, document }: Pick<OpenSheet, "part" | "document">,
  names: ReadonlySet<string>,
  issues: ImportIssues,
): void {
  if (
    objectElements.some((name) => names.has(name)) ||
    (names.has("drawing") && !hasOnlyEmptyDrawings(files, part, document.root))
  )
    issues.add("advanced worksheet objects or rules");
}

/** The local names of all elements below a node that are worksheet markup and more than a view. */
export function elementNames(node: XmlElement, names = new Set<string>()): Set<string> {
  for (const below of node.children) {
    if (below.kind !== "element" || isViewSetting(below)) continue;
    if (below.namespace === NS.sheet) names.add(below.local);
    if (below.children.length > 0) elementNames(below, names);
  }
  return names;
}

/** One program adds to every worksheet how its page view looks. Saves carry that along. */
function isViewSetting(node: XmlElement): boolean {
  return (
    isElement(node, NS.sheet, "extLst") &&
    elements(node).every((extension) => elements(extension).every(({ local }) => local === "PLV"))
  );
}

function hasOnlyEmptyDrawings(files: OfficeFiles, part: string, worksheet: XmlElement): boolean {
  const relationships = officeRelationships(files, part);
  return descendants(worksheet, NS.sheet, "drawing").every((drawing) => {
    const found = relationships.get(attribute(drawing, NS.relationship, "id"));
    return (
      found !== undefined &&
      !found.external &&
      isEmptyDrawing(files, relationshipTarget(part, found.target))
    );
  });
}

const drawingNamespace = "http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing";

/** LibreOffice gives one to each worksheet with a filter. */
function isEmptyDrawing(files: OfficeFiles, part: string): boolean {
  if (!/^xl\/drawings\/[^/]+\.xml$/i.test(part)) return false;
  try {
    const { root } = parseOfficeXml(files.get(part));
    return isElement(root, drawingNamespace, "wsDr") && elements(root).length === 0;
  } catch {
    return false;
  }
}
