// Reads the text of an OpenDocument file: paragraphs, headings and tables with the look of
// their text. Lists and sections become their paragraphs.

import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import { parseLargeXml } from "../../../core/office/xml/bounded-xml";
import {
  attribute,
  child,
  childrenNamed,
  elements,
  isElement,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { BlockNode, DocNode } from "../../../documents/model/rich-document";
import { changesNotice, hiddenTextNotice, type ImportedDocument } from "../converted-copy";
import { odtAvailableWidth } from "./available-width";
import { odtTextBudget, readOdtRuns, type OdtImportBudget } from "./read/inline-text";
import { isOutsideBody } from "./read/outside-body";
import { parseContent } from "./read/parse-content";
import { readOdtPageLayout } from "./read/page-layout";
import { odtTableReader, type TablePlace } from "./read/tables";
import { readOdtStyles } from "./read/text-styles";
import { hiddenMarks } from "./run-properties";
import { ns } from "./vocabulary";

const mostElements = 40_000;
const deepestElement = 64;

export function readOdtDocument(bytes: Uint8Array): ImportedDocument {
  const files = validateOfficeArchive(bytes);
  const contentPart = files.get("content.xml");
  if (!contentPart) throw new Error("OpenDocument text content is missing.");
  const content = parseContent(contentPart);
  const body = textBody(content);
  const stylesPart = files.get("styles.xml");
  const styles = stylesPart && parseLargeXml(stylesPart, "Document XML").root;

  const budget = odtTextBudget();
  const readBlocks = blockReader(content, styles, budget);
  const { layout, warning: pageWarning } = readOdtPageLayout(content, styles);
  const place = { availableTwips: odtAvailableWidth(layout), depth: 0 };
  const doc: DocNode = { type: "doc", content: readBlocks(body, place) };
  if (child(child(body, ns.text, "tracked-changes"), ns.text, "changed-region"))
    budget.notices.add(changesNotice);
  const warnings = [...(pageWarning ? [pageWarning] : []), ...budget.notices];
  return {
    doc,
    ...(layout && { layout }),
    ...(warnings.length > 0 && { warning: warnings.join(" ") }),
  };
}

function textBody(content: XmlElement): XmlElement {
  if (!isElement(content, ns.office, "document-content"))
    throw new Error("This is not an OpenDocument text body.");
  const [body, ...otherBodies] = childrenNamed(content, ns.office, "body");
  if (!body || otherBodies.length > 0)
    throw new Error("OpenDocument must contain one document body.");
  const [text, ...otherTexts] = childrenNamed(body, ns.office, "text");
  if (!text || otherTexts.length > 0) throw new Error("OpenDocument must contain one text body.");
  return text;
}

function blockReader(content: XmlElement, styles: XmlElement | undefined, budget: OdtImportBudget) {
  const marksFor = readOdtStyles(content, styles);
  const readTable = odtTableReader(content, styles, budget);
  let visited = 0;

  function visit(element: XmlElement, depth: number, place: TablePlace): BlockNode[] {
    if (++visited > mostElements || depth > deepestElement)
      throw new Error("This OpenDocument body is too complex.");
    if (isOutsideBody(element)) return [];
    const isHiddenSection = attribute(element, ns.text, "display") === "none";
    if (isHiddenSection || marksFor(element, []) === hiddenMarks) {
      budget.notices.add(hiddenTextNotice);
      return [];
    }
    if (isElement(element, ns.table, "table")) {
      const readCell = (cell: XmlElement, inner: TablePlace) => visitChildren(cell, depth, inner);
      return [readTable(element, readCell, place)];
    }
    const isHeading = isElement(element, ns.text, "h");
    if (isHeading || isElement(element, ns.text, "p")) {
      const runs = runsOf(element);
      const block: BlockNode = isHeading
        ? { type: "heading", attrs: { level: levelOf(element) }, ...runs }
        : { type: "paragraph", ...runs };
      return [...inFrames(element, depth, place), block];
    }
    return visitChildren(element, depth, place);
  }

  /** Text that stands beside a paragraph, as the address of a letter does, comes before it. */
  function inFrames(paragraph: XmlElement, depth: number, place: TablePlace): BlockNode[] {
    return elements(paragraph).flatMap((element) => {
      if (isOutsideBody(element)) return [];
      return isElement(element, ns.draw, "text-box")
        ? visitChildren(element, depth, place)
        : inFrames(element, depth + 1, place);
    });
  }

  function runsOf(paragraph: XmlElement) {
    const runs = readOdtRuns(paragraph, budget, marksFor);
    return runs.length > 0 ? { content: runs } : {};
  }

  function visitChildren(parent: XmlElement, depth: number, place: TablePlace): BlockNode[] {
    return elements(parent).flatMap((element) => visit(element, depth + 1, place));
  }

  return (body: XmlElement, place: TablePlace) => visit(body, 0, place);
}

function levelOf(heading: XmlElement): number {
  const level = Number(attribute(heading, ns.text, "outline-level")) || 1;
  return Math.min(Math.max(level, 1), 6);
}
