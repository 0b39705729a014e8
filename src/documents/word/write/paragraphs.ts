// Paragraphs with their own format and with what quotes and lists around them add.

import { wordLineSpacing } from "../../model/line-spacing";
import type { ParagraphAttributes } from "../../model/rich-document";
import { listIndent, markWidth, wordLevel } from "./list-definitions";
import { word, type Attributes } from "./markup";
import { onOff, properties, twips, type Properties } from "./properties";

export type ParagraphProperties = Properties<"pPr">;

/** The list by its number in the file, and the level from 0. */
export type ListItem = { list: number; level: number };

export type Surroundings = {
  /** Its first paragraph takes the number, the others stand below that one's text. */
  item?: (ListItem & { isNumbered: boolean }) | undefined;
  quotes: number; // how many quotes the paragraph stands in
};

const lineColor = "B5BFCD";
export const quoteIndent = 360; // twips
const defaultSpaceAfter = 6; // points

export function paragraph(
  format: ParagraphProperties,
  content: string,
  attributes?: Attributes,
): string {
  return word("p", attributes, properties("pPr", format) + content);
}

/** Where several say something about one property, the last wins. */
export function paragraphFormat(
  attrs: ParagraphAttributes = {},
  surroundings: Surroundings,
): ParagraphProperties {
  return {
    ...quoteFormat(surroundings.quotes),
    ...itemFormat(surroundings),
    jc: justification(attrs.textAlign),
    keepNext: onOff(attrs.keepNext),
    keepLines: onOff(attrs.keepLines),
    pageBreakBefore: onOff(attrs.pageBreakBefore),
    widowControl: onOff(attrs.widowControl),
    ...ownIndent(attrs),
    spacing: spacing(attrs),
  };
}

export function justification(textAlign: ParagraphAttributes["textAlign"]) {
  if (!textAlign) return undefined;
  return { val: textAlign === "justify" ? "both" : textAlign };
}

export type ParagraphLine = "quote" | "rule"; // beside it, or below it

export const paragraphLines: Record<ParagraphLine, string> = {
  quote: properties("pBdr", { left: { val: "single", sz: 8, space: 8, color: lineColor } }),
  rule: properties("pBdr", { bottom: { val: "single", sz: 6, space: 1, color: lineColor } }),
};

function quoteFormat(quotes: number): ParagraphProperties {
  if (quotes === 0) return {};
  return { ind: { left: quoteIndent * quotes }, pBdr: paragraphLines.quote };
}

function itemFormat({ item, quotes }: Surroundings): ParagraphProperties {
  if (!item) return {};
  const left = listIndent(item.level) + quoteIndent * quotes;
  if (item.isNumbered) return { ind: { left, firstLine: 0 } };
  item.isNumbered = true;
  // The list's own indentation knows nothing of the quote around it.
  const ind = quotes > 0 ? { ind: { left, hanging: markWidth } } : {};
  return { numPr: numbering(item), ...ind };
}

export function numbering({ list, level }: ListItem): string {
  return properties("numPr", { ilvl: { val: wordLevel(level) }, numId: { val: list } });
}

function ownIndent({ indentLeft, indentRight, indentFirst }: ParagraphAttributes) {
  if (indentLeft == null && indentRight == null && indentFirst == null) return {};
  const first = indentFirst ?? 0;
  return {
    ind: {
      left: twips(indentLeft ?? 0),
      right: twips(indentRight ?? 0),
      ...(first < 0 ? { hanging: twips(-first) } : { firstLine: twips(first) }),
    },
  };
}

export function spacing(attrs: ParagraphAttributes) {
  const { spaceBefore, spaceAfter, lineHeight, lineRule, lineSpacing } = attrs;
  const before = twips(spaceBefore ?? 0);
  const after = twips(spaceAfter ?? defaultSpaceAfter);
  const hasLine = lineHeight != null || lineRule != null || lineSpacing != null;
  return { before, after, ...(hasLine ? wordLineSpacing(attrs) : {}) };
}
