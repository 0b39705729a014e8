// Reads one paragraph of a comment: its runs with their marks, its links, and its
// place in a list.

import { NS } from "../../../../core/office/office-xml";
import type { OfficeRelationship } from "../../../../core/office/relationships";
import {
  attribute,
  child,
  declarations,
  elements,
  givenAttribute,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { CommentInline, CommentTextMark } from "../../../model/review-state";
import { commentLinkHref } from "../../../review/comment-link";
import { paragraphNumber, type ParagraphNumber } from "../lists/paragraph-number";
import { onOff, shownText, type ImportIssues } from "../word-values";
import type { NumberedParagraph } from "./nest-comment-paragraphs";

/**
 * What stays the same while all comments are read. The caller gives `runMarks` and perhaps
 * `paragraphNumbering`; `readWordComments` adds the issues and the links.
 */
export type CommentReading = {
  issues: ImportIssues;
  links: ReadonlyMap<string, OfficeRelationship>;
  /** The marks of a run, by its `rPr` (which may be missing), its paragraph and its link. */
  runMarks(
    properties: XmlElement | undefined,
    paragraph: XmlElement,
    href?: string,
  ): CommentTextMark[];
  /** The list place that a paragraph has through its styles, if anybody knows. */
  paragraphNumbering?(paragraph: XmlElement): ParagraphNumber | undefined;
};

/**
 * Direct children are read in their order, and runs and links end up in one flat list of inline
 * nodes. A child of another kind is reported and left out together with its text, as with
 * `fldSimple`.
 */
export function readCommentParagraph(
  element: XmlElement,
  reading: CommentReading,
): NumberedParagraph {
  const { issues } = reading;
  const content: CommentInline[] = [];
  for (const part of elements(element)) {
    if (part.namespace !== NS.word) issues.add("unsupported comment content");
    else if (part.local === "pPr") checkParagraphProperties(part, issues);
    else if (part.local === "r") content.push(...readRun(part, element, reading));
    else if (part.local === "hyperlink") content.push(...readHyperlink(part, element, reading));
    else issues.add(`unsupported rich comment content: ${part.local}`);
  }
  const paragraph: NumberedParagraph["paragraph"] = { type: "paragraph" };
  // An empty paragraph has no `content` field at all, rather than an empty array.
  if (content.length > 0) paragraph.content = content;
  // A place found through the styles wins. The paragraph's own `numPr` counts only if the callback
  // is missing or finds nothing.
  const number = reading.paragraphNumbering?.(element) ?? ownNumber(element);
  return { paragraph, number };
}

// ── Properties ───────────────────────────────────────────────────────────────

const readProperties = new Set(["pStyle", "rPr", "numPr"]);

/**
 * Only reports; it changes nothing in the result. The values of `numPr` are read separately by
 * `ownNumber` or the callback.
 */
function checkParagraphProperties(properties: XmlElement, issues: ImportIssues): void {
  const isWord = (element: XmlElement, names: Set<string>) =>
    element.namespace === NS.word && names.has(element.local);
  const children = elements(properties);
  if (!children.every((element) => isWord(element, readProperties)))
    issues.add("unsupported comment paragraph formatting");

  const numberings = children.filter((element) => isWord(element, new Set(["numPr"])));
  const values = numberings.flatMap(elements);
  const names = new Set(values.map(({ local }) => local));
  // There may be one `numPr` at most, with `ilvl` and `numId` at most once each. The children
  // `ilvl`, `ilvl`, `numId` are three values with two names, so they fail. A paragraph without
  // `numPr` passes, since all three lists are empty.
  const isNumbering =
    numberings.length <= 1 &&
    names.size === values.length &&
    values.every((element) => isWord(element, new Set(["ilvl", "numId"])));
  if (!isNumbering) issues.add("invalid comment numbering properties");
}

function ownNumber(paragraph: XmlElement): ParagraphNumber | undefined {
  const numbering = child(child(paragraph, NS.word, "pPr"), NS.word, "numPr");
  return numbering && paragraphNumber(numbering);
}

// ── Links ────────────────────────────────────────────────────────────────────

function readHyperlink(
  hyperlink: XmlElement,
  paragraph: XmlElement,
  reading: CommentReading,
): CommentInline[] {
  const { issues } = reading;
  // A link to a place inside the document has no relationship id, so the lookup finds nothing and
  // the link is reported.
  const href = linkTarget(reading.links.get(attribute(hyperlink, NS.relationship, "id")));
  if (!href) issues.add("internal or unsupported comment hyperlink");
  if (!hyperlink.attributes.every(isReadAttribute))
    issues.add("unsupported comment hyperlink metadata");

  // Only runs directly inside the link are read, each with the link's address for its marks.
  // Without an address they are still read, as ordinary text. Other children are reported and
  // dropped.
  return elements(hyperlink).flatMap((part) => {
    if (part.namespace === NS.word && part.local === "r")
      return readRun(part, paragraph, reading, href);
    issues.add("complex comment hyperlink");
    return [];
  });
}

function linkTarget(link: OfficeRelationship | undefined): string | undefined {
  // The relationship must be external and of the hyperlink type; anything else counts as no link.
  if (!link?.external || link.type !== `${NS.relationship}/hyperlink`) return undefined;
  try {
    return commentLinkHref(link.target);
  } catch {
    return undefined; // its text stays, without the link
  }
}

/**
 * Namespace declarations say nothing about the link, `r:id` is read, and `w:history` is accepted
 * if its value is a readable on or off. Others, such as `w:anchor`, make the caller report
 * metadata.
 */
function isReadAttribute({ namespace, local, value }: XmlElement["attributes"][number]): boolean {
  if (namespace === declarations) return true;
  if (namespace === NS.relationship) return local === "id";
  return namespace === NS.word && local === "history" && onOff(value) !== undefined;
}

// ── Runs ─────────────────────────────────────────────────────────────────────

function readRun(
  run: XmlElement,
  paragraph: XmlElement,
  { issues, runMarks }: CommentReading,
  href?: string,
): CommentInline[] {
  // Worked out once for the run, and the same array goes into each of its text nodes, so don't
  // change it in place through one of them.
  const marks = runMarks(child(run, NS.word, "rPr"), paragraph, href);
  // `marks` is left out when there are none, because `isRich` takes any defined `marks` as
  // formatting and would give plain comments a body.
  const text = (value: string): CommentInline =>
    marks.length > 0 ? { type: "text", text: value, marks } : { type: "text", text: value };

  return elements(run).flatMap((part): CommentInline[] => {
    if (part.namespace !== NS.word) {
      issues.add("unsupported comment run content");
      return [];
    }
    switch (part.local) {
      case "rPr":
      case "annotationRef":
        return [];
      case "br":
        // A break without a type is a line break. Another type, such as `page`, is reported but
        // still becomes a hard break, so the words around it stay apart.
        if ((givenAttribute(part, NS.word, "type") ?? "textWrapping") !== "textWrapping")
          issues.add("unsupported comment break");
        return [{ type: "hardBreak" }];
      case "t": {
        const value = shownText(part);
        // An empty `w:t` makes no node.
        return value === "" ? [] : [text(value)];
      }
      case "tab":
        return [text("\t")];
      default:
        issues.add(`unsupported rich comment run: ${part.local}`);
        return [];
    }
  });
}
