// How text looks, with everything said: so a run can be compared with what its style gives
// it already, and says itself only what differs.

import { NS } from "../../../core/office/office-xml";
import { ensureChild } from "../../../core/office/xml/ensure-child";
import { wordOrder } from "../../../core/office/xml/word-order";
import { child, removeNode, type XmlElement } from "../../../core/office/xml/xml-tree";
import type { Mark, TextStyleAttributes } from "../../model/rich-document";
import type { RunProperties } from "../import/formatting/run-properties";
import type { Attributes } from "../write/markup";
import { runOptions } from "../write/run-properties";

export type TextLook = {
  bold: boolean;
  italic: boolean;
  underline: boolean;
  strike: boolean;
  vertical: string; // "superscript", "subscript" or empty
  fontFamily: string;
  halfPoints: number;
  color: string; // six digits or "auto"
  background: string; // six digits or empty
  ligatures: string;
};

const looks = new WeakMap<RunProperties, TextLook>();

/** Most runs share their properties. */
export function lookOfRun(run: RunProperties): TextLook {
  const look = looks.get(run) ?? readLook(run);
  looks.set(run, look);
  return look;
}

function readLook(run: RunProperties): TextLook {
  const { bold = false, italic = false, underline = false, strike = false } = run;
  return {
    ...{ bold, italic, underline, strike },
    vertical: run.vertical ?? "",
    fontFamily: run.fontFamily ?? "",
    halfPoints: Number.parseFloat(run.fontSize ?? "0") * 2,
    color: digits(run.colorAutomatic ? undefined : run.color) || "auto",
    background: digits(run.highlight || run.shading),
    ligatures: run.ligatures ?? "",
  };
}

/** `start` is the look of text that says nothing of itself. */
export function lookOfMarks(marks: readonly Mark[] = [], start: TextLook): TextLook {
  const has = (type: Mark["type"]) => marks.some((mark) => mark.type === type);
  const style = Object.assign(
    {},
    ...marks.map((mark) => (mark.type === "textStyle" ? mark.attrs : {})),
  ) as TextStyleAttributes;
  const { sz, rFonts } = runOptions({ marks });
  return {
    bold: has("bold") || start.bold,
    italic: has("italic") || start.italic,
    underline: has("underline") || start.underline,
    strike: has("strike") || start.strike,
    vertical: has("superscript") ? "superscript" : has("subscript") ? "subscript" : "",
    fontFamily: String((rFonts as Attributes | undefined)?.ascii ?? start.fontFamily),
    halfPoints: Number((sz as Attributes | undefined)?.val ?? start.halfPoints),
    color: style.colorAutomatic ? "auto" : digits(style.color) || start.color,
    background: digits(style.backgroundColor) || start.background,
    ligatures: style.ligatures ?? start.ligatures,
  };
}

/** As all text does that was imported. Text that became a heading here takes the size of one. */
export const namesItsType = (marks: readonly Mark[]) =>
  marks.some((mark) => mark.type === "textStyle" && mark.attrs?.fontFamily && mark.attrs.fontSize);

const digits = (color: string | null | undefined) => (color ?? "").slice(1).toUpperCase();

/** The properties by which a run says each part of its look. */
const said: { [Part in keyof TextLook]: (look: TextLook) => Record<string, Attributes> } = {
  bold: ({ bold }) => ({ b: { val: +bold }, bCs: { val: +bold } }),
  italic: ({ italic }) => ({ i: { val: +italic }, iCs: { val: +italic } }),
  underline: ({ underline }) => ({ u: { val: underline ? "single" : "none" } }),
  strike: ({ strike }) => ({ strike: { val: +strike } }),
  vertical: ({ vertical }) => ({ vertAlign: { val: vertical || "baseline" } }),
  fontFamily: ({ fontFamily: name }) => ({
    rFonts: { ascii: name, hAnsi: name, eastAsia: name, cs: name },
  }),
  halfPoints: ({ halfPoints: val }) => ({ sz: { val }, szCs: { val } }),
  color: ({ color }) => ({ color: { val: color } }),
  background: ({ background }) => ({
    highlight: { val: "none" },
    shd: { val: "clear", color: "auto", fill: background || "auto" },
  }),
  ligatures: () => ({}),
};

export function differences(one: TextLook, other: TextLook): (keyof TextLook)[] {
  return (Object.keys(said) as (keyof TextLook)[]).filter((part) => one[part] !== other[part]);
}

/** Makes an `rPr` say what of the wanted look it doesn't give yet. */
export function setLook(properties: XmlElement, now: TextLook, wanted: TextLook): void {
  for (const part of differences(now, wanted))
    for (const [name, attributes] of Object.entries(said[part](wanted))) {
      const old = child(properties, NS.word, name);
      if (old) removeNode(old);
      ensureChild(properties, NS.word, name, attributes as Record<string, string>, wordOrder.rPr);
    }
}
