// How marks of text become run properties. Links, comments and tracked changes are
// not formatting: they stand around the run.

import { validateLigatures } from "../../model/ligatures";
import type { Mark, TextStyleAttributes } from "../../model/rich-document";
import type { Attributes } from "./markup";
import { properties, type Properties } from "./properties";

export type RunProperties = Properties<"rPr">;

/** A later mark wins over an earlier one where both say something. */
export function runOptions({ marks = [] }: { marks?: readonly Mark[] }): RunProperties {
  const run: RunProperties = {};
  for (const mark of marks) Object.assign(run, markProperties(mark));
  return run;
}

export function runFormat(marks: readonly Mark[] = []): string {
  return marks.length > 0 ? properties("rPr", runOptions({ marks })) : "";
}

function markProperties(mark: Mark): RunProperties {
  switch (mark.type) {
    case "bold":
      return { b: {}, bCs: {} };
    case "italic":
      return { i: {}, iCs: {} };
    case "underline":
      return { u: { val: "single" } };
    case "strike":
      return { strike: {} };
    case "code":
      return { rFonts: font("Courier New") };
    case "superscript":
    case "subscript":
      return { vertAlign: { val: mark.type } };
    case "textStyle":
      return styleProperties(mark.attrs ?? {});
    case "link":
    case "insertion":
    case "deletion":
    case "comment":
      return {};
  }
}

function styleProperties(style: TextStyleAttributes): RunProperties {
  const run: RunProperties = {};
  if (style.color) run.color = { val: style.color.slice(1) };
  if (style.colorAutomatic) run.color = { val: "auto" };
  if (style.fontFamily) run.rFonts = font(style.fontFamily);
  if (style.fontSize) Object.assign(run, size(halfPoints(style.fontSize)));
  if (style.backgroundColor)
    run.shd = { val: "clear", color: "auto", fill: style.backgroundColor.slice(1) };
  if (style.ligatures) run.ligatures = ligatures(style.ligatures);
  return run;
}

/** For every script: otherwise some letters would fall back to another font. */
export function font(name: string): Attributes {
  return { ascii: name, hAnsi: name, eastAsia: name, cs: name };
}

export function size(halfPoints: number): RunProperties {
  const val = Math.round(halfPoints);
  return { sz: { val }, szCs: { val } };
}

export function ligatures(setting: unknown): Attributes {
  return { "w14:val": validateLigatures(setting) };
}

/** A pixel is three quarters of a point. */
function halfPoints(fontSize: string): number {
  return Number.parseFloat(fontSize) * (fontSize.endsWith("px") ? 1.5 : 2);
}
