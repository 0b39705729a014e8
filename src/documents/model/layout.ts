// The page setup of a document: paper, margins, header and footer, columns, and
// the font of text that names none.

import { findPaper, paperSize, type PaperName } from "../../core/model/paper";
import { documentColumns } from "./columns";
import { validateLigatures, type LigatureSetting } from "./ligatures";
import { hasControl, hasTextControl } from "./text-controls";

/** What a document stores. Whatever is absent has its default. */
export type DocumentLayout = Partial<FullLayout>;

export type FullLayout = {
  paper: PaperName;
  landscape: boolean;
  top: number; // margins in inches
  right: number;
  bottom: number;
  left: number;
  header: string;
  footer: string;
  pageNumbers: boolean;
  columns?: number;
  columnGap?: number; // inches, in whole twips (1/1440 inch)
  columnSeparator?: boolean;
  defaultFont?: string;
  defaultSize?: number; // points
  defaultLigatures?: LigatureSetting;
};

const leastMargin = 0.25;
const largestMargin = 2;
export const longestHeader = 500;
const longestFont = 80;
export const smallestText = 6; // points, like the next
export const largestText = 96;

/** The checked layout with its defaults filled in. Unknown fields are dropped. */
export function documentLayout(value?: unknown): FullLayout {
  const given = layoutRecord(value);
  const layout = {
    paper: given.paper || "Letter",
    landscape: given.landscape === true,
    top: given.top ?? 1,
    right: given.right ?? 1,
    bottom: given.bottom ?? 1,
    left: given.left ?? 1,
    header: given.header || "",
    footer: given.footer || "",
    pageNumbers: given.pageNumbers === true,
  } as FullLayout;

  const { count, gap, separator } = documentColumns(given);
  if (given.columns) layout.columns = count;
  if (given.columnGap != null) layout.columnGap = gap;
  if (given.columnSeparator != null) layout.columnSeparator = separator;

  if (given.defaultFont != null) layout.defaultFont = defaultFont(given.defaultFont);
  if (given.defaultSize != null) layout.defaultSize = defaultSize(given.defaultSize);
  if (given.defaultLigatures != null)
    layout.defaultLigatures = validateLigatures(given.defaultLigatures);

  if (!isPageSetup(layout)) throw new Error("Invalid page setup.");
  const { width } = paperSize(layout.paper, layout.landscape);
  documentColumns(layout, width - layout.left - layout.right);
  return layout;
}

function layoutRecord(value: unknown): Record<string, unknown> {
  if (value == null) return {};
  if (typeof value !== "object" || Array.isArray(value)) throw new Error("Invalid page setup.");
  return value as Record<string, unknown>;
}

function defaultFont(font: unknown): string {
  if (!isFontName(font) || font === "") throw new Error("Invalid default font.");
  return font;
}

/** A name that can stand in style sheets and markup. */
export function isFontName(font: unknown): font is string {
  return (
    typeof font === "string" &&
    font.length <= longestFont &&
    !/[<>]/.test(font) &&
    !hasControl(font)
  );
}

function defaultSize(size: unknown): number {
  if (typeof size !== "number" || !(size >= smallestText && size <= largestText))
    throw new Error("Invalid default text size.");
  return size;
}

function isPageSetup(layout: FullLayout): boolean {
  const { top, right, bottom, left, header, footer } = layout;
  const isMargin = (margin: unknown) =>
    typeof margin === "number" && margin >= leastMargin && margin <= largestMargin;
  const isHeader = (text: unknown) =>
    typeof text === "string" && text.length <= longestHeader && !hasTextControl(text);
  return (
    findPaper(layout.paper) !== undefined &&
    [top, right, bottom, left].every(isMargin) &&
    [header, footer].every(isHeader)
  );
}
