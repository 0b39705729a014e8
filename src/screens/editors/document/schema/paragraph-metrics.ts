// Spacing, indentation and pagination of paragraphs. Lengths are in points.

import { Extension } from "@tiptap/core";
import {
  isInPoints,
  lineRules,
  paragraphLineSpacing,
  paragraphLineStyle,
  type LineRule,
} from "../../../../documents/model/line-spacing";
import { itemIndentCss } from "../../../../documents/model/list-style";
import { paragraphBreakCss } from "../../../../documents/model/page-breaks";
import type { ParagraphAttributes } from "../../../../documents/model/rich-document";
import { cssPoints, within } from "./css-values";
import { hidden } from "./hidden-attribute";

/** What documents accept. */
const longest = 720;
const deepestHanging = -144;

export const paragraphTypes = ["paragraph", "heading", "codeBlock"];

const length = (name: "marginTop" | "marginBottom" | "marginLeft" | "marginRight") =>
  hidden(null, ({ style }) => within(cssPoints(style[name]), 0, longest));

export const ParagraphMetrics = Extension.create({
  name: "paragraphMetrics",
  addGlobalAttributes: () => [
    {
      types: paragraphTypes,
      attributes: {
        // One attribute writes all of them: thousands of paragraphs are drawn at once.
        lineHeight: {
          default: 1.15,
          parseHTML: ({ style }) => within(plainNumber(style.lineHeight), 0.1, 10) ?? 1.15,
          renderHTML: paragraphHtml,
        },
        lineRule: hidden(null, lineRule),
        lineSpacing: hidden(null, (element) =>
          isInPoints(lineRule(element))
            ? within(cssPoints(element.dataset.tamwickLinePoints), 0.05, 1584)
            : null,
        ),
        spaceBefore: length("marginTop"),
        spaceAfter: length("marginBottom"),
        indentLeft: length("marginLeft"),
        indentRight: length("marginRight"),
        indentFirst: hidden(null, ({ style }) =>
          within(cssPoints(style.textIndent), deepestHanging, longest),
        ),
        // Enter begins a new paragraph, not a new page.
        pageBreakBefore: { ...hidden(null, breaksBefore), keepOnSplit: false },
        keepNext: hidden(),
        keepLines: hidden(),
        widowControl: hidden(),
      },
    },
  ],
});

function lineRule({ dataset }: HTMLElement): LineRule | null {
  const rule = dataset.tamwickLineRule as LineRule;
  return lineRules.includes(rule) ? rule : null;
}

/** Lengths and percentages are not multiples of the line. */
function plainNumber(value: string): number | null {
  return /^\s*\d*\.?\d+\s*$/.test(value) ? Number(value) : null;
}

function breaksBefore({ style }: HTMLElement): true | null {
  const value = style.breakBefore || style.getPropertyValue("page-break-before");
  return value === "page" || value === "always" ? true : null;
}

/** All plain paragraphs of a document share one record of attributes. */
const written = new WeakMap<ParagraphAttributes, Record<string, string>>();

function paragraphHtml(attrs: ParagraphAttributes): Record<string, string> {
  let html = written.get(attrs);
  if (!html) written.set(attrs, (html = writeParagraph(attrs)));
  return html;
}

function writeParagraph(attrs: ParagraphAttributes): Record<string, string> {
  const points = (name: string, value: number | null | undefined) =>
    value == null ? "" : `;${name}:${value}pt`;
  const style =
    paragraphLineStyle(attrs) +
    points("margin-top", attrs.spaceBefore) +
    points("margin-bottom", attrs.spaceAfter) +
    points("margin-left", attrs.indentLeft) +
    points("margin-right", attrs.indentRight) +
    points("text-indent", attrs.indentFirst) +
    [...itemIndentCss(attrs), ...paragraphBreakCss(attrs)]
      .map((declaration) => `;${declaration}`)
      .join("") +
    (attrs.pageBreakBefore ? ";break-before:page" : "");
  return {
    style,
    "data-tamwick-line-rule": paragraphLineSpacing(attrs).rule,
    ...(attrs.lineSpacing == null ? {} : { "data-tamwick-line-points": `${attrs.lineSpacing}` }),
  };
}
