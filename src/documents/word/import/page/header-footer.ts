// Reads the header and footer of a page. The model keeps one line of plain text for
// each, and the page number at the end of the footer.

import { documentPart } from "../../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../../core/office/office-xml";
import { relationshipTarget } from "../../../../core/office/relationships";
import {
  attribute,
  child,
  childrenNamed,
  descendants,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { DocumentLayout } from "../../../model/layout";
import type { WordReading } from "../reading";
import { enabled } from "../word-values";
import { marginContent, marginLine } from "./margin-line";

export type MarginKind = "header" | "footer";

export function readHeaderOrFooter(
  section: XmlElement | undefined,
  kind: MarginKind,
  reading: WordReading,
): DocumentLayout {
  const { issues, relationships, files, settings } = reading;
  const references = childrenNamed(section, NS.word, `${kind}Reference`).filter(
    (each) => isDefault(each) || !isEmptyAndOff(each, section, reading),
  );
  const isOnSomePages = settings.hasEvenPages && references.length > 0;
  if (references.length > 1 || !references.every(isDefault) || isOnSomePages)
    issues.add("different first-page or even-page headers");

  const link = relationships.get(attribute(references[0], NS.relationship, "id"));
  if (!link) return {};
  if (link.external) {
    issues.add("external headers");
    return {};
  }
  const bytes = files.get(relationshipTarget(documentPart, link.target));
  if (!bytes) throw new Error("Document header or footer is missing.");
  return marginLayout(parseOfficeXml(bytes).root, kind, reading);
}

/** What a section says of the header or footer of its ordinary pages. */
export const defaultReference = (section: XmlElement | undefined, kind: MarginKind) =>
  childrenNamed(section, NS.word, `${kind}Reference`).find(isDefault);

const isDefault = (reference: XmlElement) => attribute(reference, NS.word, "type") === "default";

/** Word writes those of first and even pages too, with nothing in them, and never shows them. */
function isEmptyAndOff(
  reference: XmlElement,
  section: XmlElement | undefined,
  { relationships, files, settings }: WordReading,
): boolean {
  const isOn =
    attribute(reference, NS.word, "type") === "even"
      ? settings.hasEvenPages
      : enabled(child(section, NS.word, "titlePg"));
  const link = relationships.get(attribute(reference, NS.relationship, "id"));
  if (isOn || !link || link.external) return false;
  const bytes = files.get(relationshipTarget(documentPart, link.target));
  const line = bytes && marginLine(parseOfficeXml(bytes).root);
  return line !== undefined && line.isPlain && line.text === "" && line.fields.length === 0;
}

function marginLayout(
  root: XmlElement,
  kind: MarginKind,
  { issues, formatting }: WordReading,
): DocumentLayout {
  const line = marginLine(root);
  const { text, hasNumber } = marginContent(line);
  if (!line.isPlain) issues.add("complex headers or footers");
  const isNumberAlone = kind === "footer" && line.fields.length === 1 && hasNumber;
  const isLast = line.behindField.trim() === "" && line.openFields === 0;
  if (line.fields.length > 0 && !(isNumberAlone && isLast)) issues.add("header/footer fields");

  const formats = descendants(root, NS.word, "rPr").map(formatting.runProperties);
  // Without text nothing is written, and a line that is drawn there would go with it.
  const isOnlyLine = text === "" && !hasNumber && descendants(root, NS.word, "pBdr").length > 0;
  if (isOnlyLine || formats.some((format) => Object.keys(format).length > 0))
    issues.add("formatted headers or footers");
  return { [kind]: text, ...(hasNumber ? { pageNumbers: true } : {}) };
}
