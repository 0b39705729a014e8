// What the marks of document text may say. Marks that anchor comments or record
// changes are checked with the review.

import { isColor } from "../../core/model/color";
import { isFontName } from "./layout";
import { validateLigatures } from "./ligatures";
import type { MarkType } from "./rich-document";
import { isSafeLink, longestLink } from "./safe-link";

const markTypes: ReadonlySet<string> = new Set<MarkType>([
  "bold",
  "italic",
  "underline",
  "strike",
  "superscript",
  "subscript",
  "code",
  "textStyle",
  "link",
  "insertion",
  "deletion",
  "comment",
]);

const mostMarks = 12;

type LooseMark = { type: string; attrs?: Record<string, unknown> | null } | null;

export function checkMarks(marks: unknown): void {
  if (!Array.isArray(marks) || marks.length > mostMarks)
    throw new Error("Invalid text formatting.");
  for (const mark of marks as LooseMark[]) {
    if (!mark || !markTypes.has(mark.type) || typeof (mark.attrs ?? {}) !== "object")
      throw new Error("Unsupported text formatting.");
    if (mark.type === "link" && !isDocumentLink(mark.attrs?.href))
      throw new Error("Use an HTTPS or email link.");
    if (mark.type === "textStyle" && mark.attrs) checkTextStyle(mark.attrs);
  }
}

/** Links keep the form in which they were typed, unlike those of comments. */
export function isDocumentLink(href: unknown): boolean {
  return typeof href === "string" && href.length <= longestLink && isSafeLink(href);
}

function checkTextStyle(style: Record<string, unknown>): void {
  const { color, backgroundColor, colorAutomatic, fontFamily, fontSize, ligatures } = style;
  if (colorAutomatic != null && typeof colorAutomatic !== "boolean")
    throw new Error("Invalid automatic font color.");
  if (ligatures != null) validateLigatures(ligatures);
  const isStyle =
    (!color || isColor(color)) &&
    (!backgroundColor || isColor(backgroundColor)) &&
    (!fontFamily || isFontName(fontFamily)) &&
    (!fontSize || isFontSize(fontSize));
  if (!isStyle) throw new Error("Invalid font or color.");
}

/** A whole number from 6 to 96 with at most one decimal, as in "10.5pt" or "14px". */
export function isFontSize(size: unknown): size is string {
  return typeof size === "string" && /^(?:[6-9]|[1-8]\d|9[0-6])(?:\.\d)?(?:pt|px)$/.test(size);
}
