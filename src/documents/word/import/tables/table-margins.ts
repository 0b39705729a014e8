// Reads the margins of cells: those of a whole table, or of one cell.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  elements,
  givenAttribute,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { CellMargins } from "../../../model/rich-document";
import { sides, validateDocumentCellMargins } from "../../../tables/cell-margins";
import { hasOnly, points, type ImportIssues } from "../word-values";

/** Nothing for a missing element, or for margins that no cell can have. */
export function margins(
  element: XmlElement | undefined,
  issues: ImportIssues,
): CellMargins | undefined {
  if (!element) return undefined;
  const found: CellMargins = {};
  for (const part of elements(element)) {
    const side = sides.find((name) => name === part.local);
    if (side && found[side] === undefined && isTwips(part))
      found[side] = points(attribute(part, NS.word, "w"));
    else issues.add("unsupported table cell margins");
  }
  try {
    validateDocumentCellMargins(found);
    return found;
  } catch {
    issues.add("unsupported table cell margins");
    return undefined;
  }
}

function isTwips(part: XmlElement): boolean {
  return (
    part.namespace === NS.word &&
    hasOnly(part, ["w", "type"]) &&
    (givenAttribute(part, NS.word, "type") ?? "dxa") === "dxa" &&
    /^\d{1,8}$/.test(attribute(part, NS.word, "w"))
  );
}
