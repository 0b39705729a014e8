// The styles of a document. Word finds headings for its contents and navigation by the
// names of their styles; styles for notes and contents are there when they are used.

import type { FullLayout } from "../../model/layout";
import { wordLineSpacing } from "../../model/line-spacing";
import type { FullReview } from "../../model/review-state";
import { codeFont, codeSize, headingSizes } from "../../model/text-look";
import { word, wordPart } from "./markup";
import { properties, type Properties } from "./properties";
import { font, ligatures, runOptions, size, type RunProperties } from "./run-properties";
import type { Writing } from "./writing";

const defaultFont = "Arial";
const defaultSize = 12; // points

/** What a heading's style gives to all of its text, besides its size. */
export type HeadingLook = { isBold: boolean; isColored: boolean; fontFamily?: string };

export const usualHeading: HeadingLook = { isBold: true, isColored: true };

/** To be called when everything that uses styles has been written. */
export function stylesPart(layout: FullLayout, review: FullReview, writing: Writing): string {
  const formatting = review.commentFormatting;
  return wordPart(
    "styles",
    [
      documentDefaults(layout),
      style("paragraph", "Normal", { name: { val: "Normal" }, qFormat: {} }, { default: 1 }),
      ...headingSizes.map((points, index) =>
        headingStyle(index + 1, points * 2, writing.headings[index]),
      ),
      paragraphStyle("Code", "Code", { rFonts: font(codeFont), ...size(codeSize * 2) }),
      ...(formatting
        ? [paragraphStyle("CommentText", "annotation text", runOptions({ marks: formatting }))]
        : []),
      ...(writing.footnotes.length > 0 ? [noteStyle("Footnote")] : []),
      ...(writing.endnotes.length > 0 ? [noteStyle("Endnote")] : []),
      ...(writing.counts.contents > 0 ? contentsStyles() : []),
    ].join(""),
  );
}

function documentDefaults({
  defaultFont: name = defaultFont,
  defaultSize: points = defaultSize,
  defaultLigatures,
}: FullLayout): string {
  const run = properties("rPr", {
    rFonts: font(name),
    ...size(points * 2),
    ligatures: defaultLigatures && ligatures(defaultLigatures),
  });
  // A paragraph that says nothing of its lines has them as the page shows them.
  const paragraph = properties("pPr", { spacing: wordLineSpacing({}) });
  return word("docDefaults", {}, word("rPrDefault", {}, run) + word("pPrDefault", {}, paragraph));
}

function style(
  type: "paragraph" | "character",
  styleId: string,
  content: Properties<"style">,
  { default: isDefault }: { default?: 1 } = {},
): string {
  return properties("style", content, { type, default: isDefault, styleId });
}

function paragraphStyle(id: string, name: string, run: RunProperties): string {
  return style("paragraph", id, {
    name: { val: name },
    basedOn: { val: "Normal" },
    rPr: properties("rPr", run),
  });
}

function headingStyle(
  level: number,
  halfPoints: number,
  { isBold, isColored, fontFamily = defaultFont }: HeadingLook = usualHeading,
): string {
  return style("paragraph", `Heading${level}`, {
    name: { val: `heading ${level}` },
    basedOn: { val: "Normal" },
    next: { val: "Normal" },
    uiPriority: { val: 9 },
    qFormat: {},
    pPr: properties("pPr", { keepNext: {}, outlineLvl: { val: level - 1 } }),
    rPr: properties("rPr", {
      rFonts: font(fontFamily),
      ...(isBold ? { b: {}, bCs: {} } : {}),
      color: isColored ? { val: "152238" } : undefined,
      ...size(halfPoints),
    }),
  });
}

function noteStyle(type: "Footnote" | "Endnote"): string {
  return style("character", `${type}Reference`, {
    name: { val: `${type.toLowerCase()} reference` },
    rPr: properties("rPr", { vertAlign: { val: "superscript" } }),
  });
}

function contentsStyles(): string[] {
  const entries = headingSizes.map((_, index) =>
    style("paragraph", `TOC${index + 1}`, {
      name: { val: `toc ${index + 1}` },
      basedOn: { val: "Normal" },
      next: { val: "Normal" },
      uiPriority: { val: 39 },
      pPr: properties("pPr", { spacing: { after: 100 }, ind: { left: 240 * index } }),
    }),
  );
  const title = style("paragraph", "TOCHeading", {
    name: { val: "TOC Heading" },
    basedOn: { val: "Heading2" },
    next: { val: "Normal" },
    uiPriority: { val: 39 },
    // Not a heading itself, or it would stand in the contents.
    pPr: properties("pPr", { outlineLvl: { val: 9 } }),
  });
  return [title, ...entries];
}
