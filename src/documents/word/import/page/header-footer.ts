// Reads the header and footer of a page. The model keeps one line of plain text for
// each, and the page number at the end of the footer.

import { documentPart } from "../../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../../core/office/office-xml";
import { relationshipTarget } from "../../../../core/office/relationships";
import {
  attribute,
  childrenNamed,
  descendants,
  elements,
  isElement,
  textContent,
  type XmlElement,
} from "../../../../core/office/xml-tree";
import type { DocumentLayout } from "../../../model/layout";
import type { WordReading } from "../reading";
import { shownText } from "../word-values";

export type MarginKind = "header" | "footer";

export function readHeaderOrFooter(
  section: XmlElement | undefined,
  kind: MarginKind,
  reading: WordReading,
): DocumentLayout {
  const { issues, relationships, files, settings } = reading;
  const references = childrenNamed(section, NS.word, `${kind}Reference`);
  const isDefault = (each: XmlElement) => attribute(each, NS.word, "type") === "default";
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

function marginLayout(
  root: XmlElement,
  kind: MarginKind,
  { issues, formatting }: WordReading,
): DocumentLayout {
  const line = readLine(root);
  const { text, hasNumber } = contentOf(line);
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

/** All that the model keeps of a header or footer. */
export type MarginContent = { text: string; hasNumber: boolean };

export function marginContent(bytes: Uint8Array | undefined): MarginContent {
  return contentOf(readLine(parseOfficeXml(bytes).root));
}

function contentOf({ text, behindField, fields }: Line): MarginContent {
  return { text: (text + behindField).trimEnd(), hasNumber: fields.includes("PAGE") };
}

// ── The line ─────────────────────────────────────────────────────────────────

type Line = {
  text: string;
  behindField: string; // the text behind the first field
  fields: string[]; // what each field shows; "PAGE" is the page number
  openFields: number;
  isPlain: boolean; // holds nothing but text and fields
};

const withoutContent = new Set(
  "pPr rPr bookmarkStart bookmarkEnd proofErr lastRenderedPageBreak".split(" "),
);

function readLine(root: XmlElement): Line {
  const paragraphs = elements(root);
  const isPlain =
    paragraphs.length === 1 &&
    isElement(paragraphs[0], NS.word, "p") &&
    descendants(root, NS.word, "numPr").length === 0;
  const line = { text: "", behindField: "", fields: [], openFields: 0, isPlain };
  for (const paragraph of paragraphs) readInto(line, paragraph);
  return { ...line, fields: line.fields.map((field: string) => field.trim()) };
}

function readInto(line: Line, element: XmlElement): void {
  for (const part of elements(element)) {
    const local = part.namespace === NS.word ? part.local : "";
    if (withoutContent.has(local)) continue;
    if (local === "t") addText(line, shownText(part));
    else if (local === "fldSimple") line.fields.push(attribute(part, NS.word, "instr"));
    else if (local === "fldChar") markField(line, attribute(part, NS.word, "fldCharType"));
    else if (local === "instrText") addInstruction(line, textContent(part));
    else {
      if (local !== "r") line.isPlain = false;
      readInto(line, part);
    }
  }
}

/** What a field last showed is no text: it is worked out again on every page. */
function addText(line: Line, text: string): void {
  if (line.openFields > 0) return;
  if (line.fields.length > 0) line.behindField += text;
  else line.text += text;
}

function markField(line: Line, type: string): void {
  if (type === "begin") {
    if (line.openFields === 0) line.fields.push("");
    else addInstruction(line, "{"); // a field within a field
    line.openFields += 1;
  } else if (type === "end") line.openFields -= 1;
}

function addInstruction(line: Line, text: string): void {
  line.fields.push((line.fields.pop() ?? "") + text);
}
