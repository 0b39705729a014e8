// Reads one paragraph: its format, and its runs with their formatting, links, tracked
// changes and comments. Every text of the file gives one text node; saves of a few
// changed words rely on it.

import { NS } from "../../../core/office/office-xml";
import type { OfficeRelationship } from "../../../core/office/relationships";
import {
  attribute,
  child,
  elements,
  isElement,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { isDocumentLink } from "../../model/mark-rules";
import type {
  HeadingNode,
  InlineNode,
  Mark,
  PageBreakNode,
  ParagraphNode,
  TrackedChangeMark,
} from "../../model/rich-document";
import { readDate } from "../../review/dates";
import type { ParagraphProperties } from "./formatting/paragraph-properties";
import { runMarks } from "./formatting/run-marks";
import type { RunProperties } from "./formatting/run-properties";
import type { ParagraphNumber } from "./lists/paragraph-number";
import type { WordReading } from "./reading";
import { enabled, shownText, type ImportIssues } from "./word-values";

type ReadParagraph = {
  block: ParagraphNode | HeadingNode | PageBreakNode;
  numbering?: ParagraphNumber | undefined;
};

/** What is gathered of a paragraph while its runs are read. */
type Content = { inline: InlineNode[]; pageBreaks: number };

/** What stands around a run. */
type Around = { format: RunProperties; href?: string | undefined; change?: TrackedChangeMark };

export function readParagraph(element: XmlElement, reading: WordReading): ReadParagraph {
  const { issues, formatting, anchors } = reading;
  const { run: format, paragraph: properties } = formatting.ofParagraph(element);
  const content: Content = { inline: [], pageBreaks: 0 };
  for (const part of elements(element)) {
    if (part.namespace !== NS.word) {
      issues.add("embedded document objects");
      continue;
    }
    switch (part.local) {
      case "r":
        readRun(part, { format }, content, reading);
        break;
      case "ins":
      case "del":
        readChange(part, { format }, content, reading);
        break;
      case "hyperlink":
        readLink(part, format, content, reading);
        break;
      case "commentRangeStart":
        anchors.start(attribute(part, NS.word, "id"));
        break;
      case "commentRangeEnd":
        anchors.end(attribute(part, NS.word, "id"));
        break;
      case "pPr":
        checkMark(child(part, NS.word, "rPr"), issues);
        break;
      case "bookmarkStart":
      case "bookmarkEnd":
      case "proofErr":
        break;
      default:
        issues.add(`document fields, comments, or revisions: ${part.local}`);
    }
  }
  const block = buildBlock(content, properties, reading);
  const isEmpty = block.type !== "pageBreak" && !block.content;
  const marks = isEmpty ? runMarks(formatting.ofMark(element)) : [];
  return {
    block: marks.length > 0 ? { ...block, marks } : block,
    numbering: properties.numbering,
  };
}

function buildBlock(
  { inline, pageBreaks }: Content,
  { numbering: _, level, suppressAutoHyphens, ...attrs }: ParagraphProperties,
  { issues, settings, formatting }: WordReading,
): ReadParagraph["block"] {
  const isUsual = suppressAutoHyphens === formatting.base.paragraph.suppressAutoHyphens;
  if (settings.dividesWords && !isUsual) issues.add("paragraph formatting: suppressAutoHyphens");
  if (pageBreaks > 0) {
    if (inline.length > 0 || pageBreaks > 1) issues.add("page breaks inside a paragraph");
    return { type: "pageBreak" };
  }
  const content = inline.length > 0 ? { content: inline } : {};
  if (level) return { type: "heading", attrs: { ...attrs, level }, ...content };
  return { type: "paragraph", attrs, ...content };
}

// ── Around runs ──────────────────────────────────────────────────────────────

const markChanges = ["ins", "del", "moveFrom", "moveTo", "rPrChange"];

/** Tracked changes join and part paragraphs by their end marks; a hidden one joins them too. */
function checkMark(mark: XmlElement | undefined, issues: ImportIssues): void {
  if (markChanges.some((local) => child(mark, NS.word, local)))
    issues.add("complex tracked revisions");
  if (enabled(child(mark, NS.word, "vanish"))) issues.add("text formatting: vanish");
}

function readChange(
  element: XmlElement,
  around: Around,
  content: Content,
  reading: WordReading,
): void {
  const given = (name: string) => attribute(element, NS.word, name);
  const change: TrackedChangeMark = {
    type: element.local === "ins" ? "insertion" : "deletion",
    attrs: {
      id: reading.changeId(given("id")),
      author: given("author") || "User",
      date: readDate(given("date")),
    },
  };
  for (const part of elements(element))
    if (isElement(part, NS.word, "r")) readRun(part, { ...around, change }, content, reading);
    else reading.issues.add("complex tracked revisions");
}

function readLink(
  element: XmlElement,
  format: RunProperties,
  content: Content,
  reading: WordReading,
): void {
  const { issues, relationships } = reading;
  const target = relationships.get(attribute(element, NS.relationship, "id"));
  const href = linkAddress(target, attribute(element, NS.word, "anchor"));
  if (!href) issues.add("internal or unsupported links");
  if (attribute(element, NS.word, "tooltip")) issues.add("complex links");
  for (const part of elements(element)) {
    const name = part.namespace === NS.word ? part.local : "";
    if (name !== "r") issues.add("complex links");
    if (name === "r") readRun(part, { format, href }, content, reading);
    // A save over the file looks for a link that was added while changes were tracked.
    if (name === "ins" || name === "del") readChange(part, { format, href }, content, reading);
  }
}

/** Word keeps the part of an address behind "#" apart. */
function linkAddress(link: OfficeRelationship | undefined, anchor: string): string | undefined {
  if (!link?.external || !isDocumentLink(link.target)) return undefined;
  const url = new URL(link.target);
  if (anchor) url.hash = anchor;
  return url.href;
}

// ── Runs ─────────────────────────────────────────────────────────────────────

function readRun(run: XmlElement, around: Around, content: Content, reading: WordReading): void {
  const { issues, formatting, anchors, notes } = reading;
  const { format, href, change } = around;
  const properties = formatting.ofRun(child(run, NS.word, "rPr"), format);
  let marks: Mark[] | undefined;
  const addText = (text: string) => {
    if (text === "") return;
    marks ??= [...runMarks(properties, href), ...anchors.cover(), ...(change ? [change] : [])];
    content.inline.push({ type: "text", text, marks });
  };

  for (const part of elements(run)) {
    if (part.namespace !== NS.word) {
      issues.add("embedded document objects");
      continue;
    }
    switch (part.local) {
      case "t":
        addText(shownText(part));
        break;
      case "tab":
        addText("\t");
        break;
      case "softHyphen":
        addText("\u00ad");
        break;
      case "noBreakHyphen":
        addText("\u2011");
        break;
      case "br":
      case "cr":
        if (change) issues.add("complex tracked revisions");
        readBreak(attribute(part, NS.word, "type"), content, reading);
        break;
      case "footnoteReference":
      case "endnoteReference": {
        if (change || href || anchors.isOpen)
          issues.add("note references inside review annotations or links");
        const type = part.local === "footnoteReference" ? "footnote" : "endnote";
        const note = notes.reference(type, part);
        if (note) content.inline.push(note);
        break;
      }
      case "commentReference":
        anchors.mention(attribute(part, NS.word, "id"));
        break;
      case "rPr":
      case "lastRenderedPageBreak":
        break;
      default:
        if (part.local === "delText" && change?.type === "deletion") addText(shownText(part));
        else issues.add(`inline content: ${part.local}`);
    }
  }
}

function readBreak(type: string, content: Content, { issues }: WordReading): void {
  if (type === "page") content.pageBreaks += 1;
  else if (type === "" || type === "textWrapping") content.inline.push({ type: "hardBreak" });
  else issues.add("column breaks");
}
