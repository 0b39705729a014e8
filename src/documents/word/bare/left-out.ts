// What a file holds besides the words that its bare text shows: nobody may take them for all.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../../core/office/relationships";
import {
  attribute,
  descendants,
  elements,
  isElement,
  textContent,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { drawingPicture } from "../drawings";
import { wordFormatting } from "../import/formatting/word-formatting";
import { compatibility } from "../namespaces";
import { changesText, drawnText } from "./bare-text";

/** In the order in which they are told. */
const kinds = [
  "headers",
  "footers",
  "list labels",
  "notes",
  "comments",
  "changes to formatting and paragraph breaks",
  "pictures",
  "charts",
  "diagrams",
  "inserted files",
  "formulas",
  "calculated fields",
  "special symbols",
] as const;
type Kind = (typeof kinds)[number];

/** `root` is that of the document's text. */
export function leftOut(files: OfficeFiles, root: XmlElement, hasComments = false): Kind[] {
  const found = new Set<Kind | undefined>(hasComments ? ["comments"] : []);
  const links = officeRelationships(files, documentPart);
  const formatting = wordFormatting(files, new Set());

  function look(element: XmlElement): void {
    found.add(
      element.namespace === NS.word ? kindOfWord(element) : outsideWord.get(keyOf(element)),
    );
    // A fallback shows the same to older programs.
    for (const part of elements(element))
      if (!isElement(part, compatibility, "Fallback")) look(part);
  }

  function kindOfWord(element: XmlElement): Kind | undefined {
    switch (element.local) {
      case "p":
        return formatting.ofParagraph(element).paragraph.numbering && "list labels";
      case "headerReference":
        return showsSomething(element) ? "headers" : undefined;
      case "footerReference":
        return showsSomething(element) ? "footers" : undefined;
      case "footnoteReference":
      case "endnoteReference":
        return "notes";
      case "altChunk":
      case "subDoc":
        return "inserted files";
      case "instrText":
        return withoutText.test(textContent(element)) ? "calculated fields" : undefined;
      case "sym":
        return "special symbols";
      default:
        return isOtherChange(element) ? "changes to formatting and paragraph breaks" : undefined;
    }
  }

  function showsSomething(reference: XmlElement): boolean {
    const link = links.get(attribute(reference, NS.relationship, "id"));
    if (!link || link.external) return false;
    const bytes = files.get(relationshipTarget(documentPart, link.target));
    if (!bytes) return false;
    const { root } = parseOfficeXml(bytes);
    const drawings = ["drawing", "pict"].flatMap((name) => descendants(root, NS.word, name));
    return drawings.length > 0 || /\S/.test(textContent(root));
  }

  look(root);
  return kinds.filter((kind) => found.has(kind));
}

const keyOf = ({ namespace, local }: XmlElement) => `${namespace} ${local}`;

const outsideWord = new Map<string, Kind>([
  [`${drawingPicture} pic`, "pictures"],
  [`${drawnText} imagedata`, "pictures"],
  ["http://schemas.openxmlformats.org/drawingml/2006/chart chart", "charts"],
  ["http://schemas.openxmlformats.org/drawingml/2006/diagram relIds", "diagrams"],
  ["http://schemas.openxmlformats.org/officeDocument/2006/math oMath", "formulas"],
]);

/** Fields whose text stands in no file: each program works it out as it shows them. */
const withoutText =
  /^\s*(EQ|SYMBOL|MACROBUTTON|GOTOBUTTON|AUTONUM|AUTONUMLGL|AUTONUMOUT|LISTNUM)\b/i;

/** A change that no word shows: of formats, or of where paragraphs end. */
function isOtherChange(element: XmlElement): boolean {
  const { local, parent } = element;
  const isOfMark = parent?.local === "rPr" || parent?.local === "numPr";
  return local.endsWith("Change") || local === "cellMerge" || (isOfMark && changesText(element));
}
