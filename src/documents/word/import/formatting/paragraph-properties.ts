// The formatting of a paragraph: most of it as the attributes of the model, and its
// place among headings and lists.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  elements,
  givenAttribute,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { Alignment, ParagraphAttributes } from "../../../model/rich-document";
import { paragraphNumber, type ParagraphNumber } from "../lists/paragraph-number";
import { saysNothing } from "../says-nothing";
import { enabled, onOff, points, wordValue, type ImportIssues } from "../word-values";

/** What is absent is inherited. */
export type ParagraphProperties = ParagraphAttributes & {
  level?: number | null; // of a heading, 1 to 6; null makes plain text of an inherited heading
  numbering?: ParagraphNumber | undefined; // undefined takes a paragraph out of its style's list
  suppressAutoHyphens?: boolean;
};

const flags = ["keepNext", "keepLines", "widowControl", "pageBreakBefore"] as const;

const known = new Set<string>([
  ...flags,
  ..."pStyle jc spacing ind numPr outlineLvl contextualSpacing rPr tabs suppressAutoHyphens".split(
    " ",
  ),
]);

export const alignments = new Map<string, Alignment>([
  ["left", "left"],
  ["start", "left"],
  ["center", "center"],
  ["right", "right"],
  ["end", "right"],
  ["both", "justify"],
  ["justify", "justify"],
]);

/** Reads a `pPr`. Its style is the caller's to look up. */
export function paragraphProperties(
  element: XmlElement | undefined,
  issues: ImportIssues,
): ParagraphProperties {
  if (!element) return {};
  for (const property of elements(element)) {
    const isKnown = property.namespace === NS.word && known.has(property.local);
    if (!isKnown && !saysNothing(property)) issues.add(`paragraph formatting: ${property.local}`);
  }

  const part = (local: string) => child(element, NS.word, local);
  const numbering = part("numPr");
  const division = part("suppressAutoHyphens");
  if (elements(part("tabs")).some((tab) => !isUsualTab(tab, part("ind"))))
    issues.add("custom tab stops");
  if (enabled(part("contextualSpacing"))) issues.add("contextual paragraph spacing");
  return {
    ...alignment(part("jc"), issues),
    ...spacing(part("spacing"), issues),
    ...indentation(part("ind")),
    ...pagination(element),
    ...outlineLevel(part("outlineLvl"), issues),
    ...(numbering ? { numbering: paragraphNumber(numbering) } : {}),
    ...(division ? { suppressAutoHyphens: enabled(division) } : {}),
  };
}

/** Where the text behind a hanging number begins, there is a tab stop anyway. */
function isUsualTab(tab: XmlElement, indent: XmlElement | undefined): boolean {
  if (wordValue(tab) === "clear") return true;
  const { indentLeft, indentFirst } = indentation(indent);
  const isPlain = ["left", "start", "num"].includes(wordValue(tab));
  const hasLeader = !["", "none"].includes(attribute(tab, NS.word, "leader"));
  const position = points(attribute(tab, NS.word, "pos"));
  return isPlain && !hasLeader && (indentFirst ?? 0) < 0 && position === indentLeft;
}

function alignment(part: XmlElement | undefined, issues: ImportIssues): ParagraphProperties {
  if (!part) return {};
  const textAlign = alignments.get(wordValue(part));
  if (!textAlign) issues.add("special paragraph alignment");
  return textAlign ? { textAlign } : {};
}

// ── Lengths ──────────────────────────────────────────────────────────────────

function spacing(part: XmlElement | undefined, issues: ImportIssues): ParagraphProperties {
  const before = space(part, "before");
  const after = space(part, "after");
  return {
    ...(before === undefined ? {} : { spaceBefore: before }),
    ...(after === undefined ? {} : { spaceAfter: after }),
    ...lineSpacing(part, issues),
  };
}

const automaticSpace = 14; // points, as around the paragraphs of web pages

function space(part: XmlElement | undefined, side: "before" | "after"): number | undefined {
  if (onOff(attribute(part, NS.word, `${side}Autospacing`))) return automaticSpace;
  const written = givenAttribute(part, NS.word, side);
  return written === undefined ? undefined : points(written);
}

const singleLine = 240; // where the unit is not a length
const lineRules = new Map([
  [singleLine, "single"],
  [360, "oneAndHalf"],
  [480, "double"],
] as const);

function lineSpacing(part: XmlElement | undefined, issues: ImportIssues): ParagraphProperties {
  const written = givenAttribute(part, NS.word, "line");
  if (!written) return {};
  const line = Number(written);
  if (!(line > 0 && line < Infinity)) {
    issues.add("invalid paragraph line spacing");
    return {};
  }
  const rule = givenAttribute(part, NS.word, "lineRule") ?? "auto";
  if (rule === "exact" || rule === "atLeast") return { lineRule: rule, lineSpacing: line / 20 };
  if (rule === "auto") {
    const lineRule = lineRules.get(line as 240) ?? "multiple";
    return { lineHeight: line / singleLine, lineRule, lineSpacing: null };
  }
  issues.add("unknown paragraph line spacing rule");
  return {};
}

/** Some programs write `start` and `end` for `left` and `right`. */
export function indentation(part: XmlElement | undefined): ParagraphProperties {
  const given = (name: string) => givenAttribute(part, NS.word, name);
  const left = given("left") ?? given("start");
  const right = given("right") ?? given("end");
  const first = given("firstLine");
  const hanging = given("hanging");
  return {
    ...(left === undefined ? {} : { indentLeft: points(left) }),
    ...(right === undefined ? {} : { indentRight: points(right) }),
    ...(first ? { indentFirst: points(first) } : hanging ? { indentFirst: -points(hanging) } : {}),
  };
}

// ── Places ───────────────────────────────────────────────────────────────────

function pagination(element: XmlElement): ParagraphProperties {
  const properties: ParagraphProperties = {};
  for (const name of flags) {
    const part = child(element, NS.word, name);
    if (part) properties[name] = enabled(part);
  }
  return properties;
}

function outlineLevel(part: XmlElement | undefined, issues: ImportIssues): ParagraphProperties {
  if (!part) return {};
  const value = wordValue(part);
  if (/^[0-5]$/.test(value)) return { level: Number(value) + 1 };
  if (value === "9") return { level: null };
  issues.add(
    /^[678]$/.test(value) ? "outline levels seven through nine" : "invalid paragraph outline level",
  );
  return {};
}
