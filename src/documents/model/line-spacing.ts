// How far apart the lines of a paragraph stand: as a multiple of the single line,
// or in points. One reading of the attributes serves the page, print and Word.

import type { ParagraphAttributes } from "./rich-document";

export const lineRules = [
  "single",
  "oneAndHalf",
  "double",
  "atLeast",
  "exact",
  "multiple",
] as const;

export type LineRule = (typeof lineRules)[number];

export type LineSpacingAttributes = Pick<
  ParagraphAttributes,
  "lineRule" | "lineHeight" | "lineSpacing"
>;

type LineSpacing = {
  rule: LineRule;
  multiple: number; // of the single line
  points: number;
};

const multipleOfRule = new Map<LineRule, number>([
  ["single", 1],
  ["oneAndHalf", 1.5],
  ["double", 2],
]);
const defaultMultiple = 1.15;
const singleLine = 12; // points

/** The other rules say a multiple of the single line. */
export function isInPoints(rule: LineRule | null | undefined): rule is "exact" | "atLeast" {
  return rule === "exact" || rule === "atLeast";
}

export function paragraphLineSpacing(attrs: LineSpacingAttributes = {}): LineSpacing {
  const rule = attrs.lineRule || ruleOfHeight(attrs.lineHeight);
  const multiple = multipleOfRule.get(rule) ?? attrs.lineHeight ?? defaultMultiple;
  const points = isInPoints(rule) ? (attrs.lineSpacing ?? singleLine) : multiple * singleLine;
  return { rule, multiple, points };
}

function ruleOfHeight(height: number | null | undefined): LineRule {
  for (const [rule, multiple] of multipleOfRule) if (multiple === height) return rule;
  return "multiple";
}

export function validateParagraphLineSpacing(attrs: Record<string, unknown>): void {
  const { lineRule, lineHeight, lineSpacing } = attrs;
  if (lineRule != null && !lineRules.includes(lineRule as LineRule))
    throw new Error("Invalid line spacing rule.");
  if (lineHeight != null && !isWithin(lineHeight, 0.1, 10))
    throw new Error("Use line spacing from 0.1 to 10 lines.");
  if (lineSpacing != null && !isWithin(lineSpacing, 0.05, 1584))
    throw new Error("Use line spacing from 0.05 to 1,584 points.");
}

function isWithin(value: unknown, least: number, most: number): boolean {
  return typeof value === "number" && value >= least && value <= most;
}

/** The values of Word's `w:spacing`: twips for lengths, 240ths of a line otherwise. */
export function wordLineSpacing(attrs: LineSpacingAttributes): {
  line: number;
  lineRule: "auto" | "exact" | "atLeast";
} {
  validateParagraphLineSpacing(attrs);
  const { rule, multiple, points } = paragraphLineSpacing(attrs);
  if (isInPoints(rule)) return { line: Math.round(points * 20), lineRule: rule };
  return { line: Math.round(multiple * 240), lineRule: "auto" };
}

/** The `line-height` declaration of a paragraph. */
export function paragraphLineStyle(attrs: LineSpacingAttributes): string {
  const { rule, multiple, points } = paragraphLineSpacing(attrs);
  if (rule === "exact") return `line-height:${points}pt`;
  if (rule === "atLeast") return `line-height:max(1.15em, ${points}pt)`;
  return `line-height:${multiple}`;
}

/**
 * Rules for lines whose height was measured, and for text of another size within a line.
 * Each line of a measured paragraph is as high as the paragraph says: text of another size
 * would stretch it, as it stands on the same baseline. Raised and lowered text stretches no
 * line at all. This needs a page with a doctype. No rule is so strong that a class in a later
 * rule couldn't give a note within a paragraph lines of its own.
 */
export const paragraphLineCss = `
.tamwick-word-line-metrics {
  line-height: var(--tamwick-line-height) !important;
  position: relative;
  top: var(--tamwick-line-offset);
}
[data-tamwick-line-rule="atLeast"] * { line-height: normal; }
[data-tamwick-line-rule]:not([data-tamwick-line-rule="exact"]) :is(sup, sub) { line-height: 0; }
[data-tamwick-line-rule="exact"] * { line-height: inherit; vertical-align: top; }
[data-tamwick-line-rule="exact"] sup { position: relative; top: -0.3em; }
[data-tamwick-line-rule="exact"] sub { position: relative; top: 0.3em; }
.tamwick-word-line-metrics * { line-height: 0; }
.tamwick-word-line-metrics:where([data-tamwick-line-rule="exact"]) * { vertical-align: baseline; }
`;
