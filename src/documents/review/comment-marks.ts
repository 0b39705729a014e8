// How the text of comments may look: fewer marks than document text has, and stricter ones.

import { isColor } from "../../core/model/color";
import { largestText, smallestText } from "../model/layout";
import { validateLigatures } from "../model/ligatures";
import { isCleanText } from "../model/text-controls";
import { commentLinkHref } from "./comment-link";

/** The mark types that comment text may carry. */
const marks: ReadonlySet<string> = new Set([
  "bold",
  "italic",
  "underline",
  "strike",
  "superscript",
  "subscript",
  "textStyle",
  "link",
]);

const longestFont = 80;

type LooseMark = { type: string; attrs?: Record<string, unknown> | null } | null;

/** Throws a sentence for the first broken rule. */
export function checkCommentMarks(given: unknown): void {
  if (!Array.isArray(given)) throw new Error("Unsupported rich comment formatting.");
  let links = 0;
  for (const mark of given as LooseMark[]) {
    if (!mark || !marks.has(mark.type)) throw new Error("Unsupported rich comment formatting.");
    const attrs = mark.attrs ?? {};
    if (mark.type === "link") {
      links += 1;
      checkLink(attrs, links);
    } else if (mark.type === "textStyle") {
      for (const [name, value] of Object.entries(attrs))
        if (value != null) checkTextStyle(name, value);
    } else if (Object.keys(attrs).length > 0) throw new Error("Invalid rich comment mark.");
  }
}

function checkLink({ href, ...others }: Record<string, unknown>, links: number): void {
  const normalised = normalisedLink(href);
  if (links > 1 || Object.keys(others).length > 0 || href !== normalised)
    throw new Error("Invalid comment link.");
}

function normalisedLink(href: unknown): string {
  try {
    return commentLinkHref(href);
  } catch {
    throw new Error("Invalid comment link. Use an HTTPS or email link.");
  }
}

function checkTextStyle(name: string, value: unknown): void {
  switch (name) {
    case "fontFamily":
      if (!isCommentFont(value)) throw new Error("Invalid comment font.");
      return;
    case "color":
    case "backgroundColor":
      if (!isColor(value)) throw new Error("Invalid comment color.");
      return;
    case "colorAutomatic":
      if (typeof value !== "boolean") throw new Error("Invalid automatic comment color.");
      return;
    case "fontSize":
      if (!isCommentFontSize(value)) throw new Error("Invalid comment font size.");
      return;
    case "ligatures":
      validateLigatures(value);
      return;
    default:
      throw new Error("Unsupported rich comment text style.");
  }
}

function isCommentFont(value: unknown): boolean {
  return (
    isCleanText(value) &&
    value.trim() !== "" &&
    value.length <= longestFont &&
    !/[{};<>]/.test(value)
  );
}

/** Any number of decimals, unlike the sizes of document text. */
function isCommentFontSize(value: unknown): boolean {
  const match = typeof value === "string" && /^(\d+(?:\.\d+)?)(?:pt|px)$/.exec(value);
  return !!match && Number(match[1]) >= smallestText && Number(match[1]) <= largestText;
}
