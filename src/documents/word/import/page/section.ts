// Reads the page of a Word file: its paper, margins, columns, header and footer.

import { paperForTwips } from "../../../../core/model/paper";
import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  childrenNamed,
  descendants,
  elements,
  givenAttribute,
  isElement,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { DocumentLayout } from "../../../model/layout";
import type { WordReading } from "../reading";
import { saysNothing } from "../says-nothing";
import type { ImportIssues } from "../word-values";
import { importWordColumns } from "./columns";
import { readHeaderOrFooter } from "./header-footer";

const known = new Set(
  "pgSz pgMar pgNumType headerReference footerReference cols docGrid type".split(" "),
);
const inch = 1440; // twips
const margins = ["top", "right", "bottom", "left"] as const;

/** What the file says of its page; the rest has its defaults. */
export function readSection(document: XmlElement, reading: WordReading): DocumentLayout {
  const { issues, settings } = reading;
  const sections = descendants(document, NS.word, "sectPr");
  if (sections.length > 1 || !sections.every(({ parent }) => isElement(parent, NS.word, "body")))
    issues.add("multiple document sections");
  const [section] = sections;
  for (const part of elements(section)) {
    const isKnown = part.namespace === NS.word && known.has(part.local);
    if (!isKnown && !saysNothing(part)) issues.add(`section formatting: ${part.local}`);
  }
  if (settings.showsBackground && child(document, NS.word, "background"))
    issues.add("section formatting: background");
  checkPageNumbers(child(section, NS.word, "pgNumType"), issues);
  const columns = childrenNamed(section, NS.word, "cols");
  if (columns.length > 1) issues.add("duplicate text-column definitions");
  return {
    ...importWordColumns(columns[0], issues),
    ...pageSize(child(section, NS.word, "pgSz"), issues),
    ...pageMargins(child(section, NS.word, "pgMar"), issues),
    ...readHeaderOrFooter(section, "header", reading),
    ...readHeaderOrFooter(section, "footer", reading),
  };
}

function checkPageNumbers(element: XmlElement | undefined, issues: ImportIssues): void {
  const start = attribute(element, NS.word, "start") || "1";
  const format = givenAttribute(element, NS.word, "fmt") ?? "decimal";
  if (Number(start) !== 1 || format !== "decimal") issues.add("custom page numbering");
}

function pageSize(element: XmlElement | undefined, issues: ImportIssues): DocumentLayout {
  if (!element) return {};
  const width = Number(attribute(element, NS.word, "w"));
  const height = Number(attribute(element, NS.word, "h"));
  const isWide = width > height;
  const paper = isWide ? paperForTwips(height, width) : paperForTwips(width, height);
  if (!paper) issues.add("custom paper sizes");
  const landscape = isWide || attribute(element, NS.word, "orient") === "landscape";
  return { ...(paper ? { paper: paper.name } : {}), landscape };
}

function pageMargins(element: XmlElement | undefined, issues: ImportIssues): DocumentLayout {
  if (Number(attribute(element, NS.word, "gutter")) !== 0) issues.add("page gutters");
  const layout: DocumentLayout = {};
  for (const side of margins) {
    const length = attribute(element, NS.word, side);
    if (length) layout[side] = Number(length) / inch;
  }
  return layout;
}
