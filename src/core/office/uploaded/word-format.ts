// Reads and changes the look of a whole paragraph in the body of a Word file.

import { formatting } from "../../model/formatting";
import { NS } from "../office-xml";
import type { StatedFormat } from "../workbooks/cell-format";
import { ensureChild } from "../xml/ensure-child";
import { wordOrder } from "../xml/word-order";
import {
  attribute,
  child,
  createElement,
  descendants,
  insertBefore,
  type XmlElement,
} from "../xml/xml-tree";

/** The look of a paragraph's first run properties, which may be those of its own mark. */
export function wordFormat(paragraph: XmlElement): StatedFormat {
  // Only what the paragraph states itself is read. A look that comes from a named style is not
  // resolved, so it is absent from the result.
  const properties = descendants(paragraph, NS.word, "rPr")[0];
  const value = (name: string, key = "val") =>
    attribute(child(properties, NS.word, name), NS.word, key);
  // The element alone switches the look on, as in a "b" without a value; "none" is how an
  // underline is switched off.
  const isOn = (name: string) =>
    child(properties, NS.word, name) !== undefined && !["0", "false", "none"].includes(value(name));
  // Word also allows "auto" as a colour, which is no fixed one and is left out.
  const color = (digits: string) => (/^[0-9A-Fa-f]{6}$/.test(digits) ? `#${digits}` : undefined);

  const format: StatedFormat = {};
  if (isOn("b")) format.bold = true;
  if (isOn("i")) format.italic = true;
  if (isOn("u")) format.underline = true;
  const text = color(value("color"));
  if (text) format.color = text;
  const fill = color(value("shd", "fill"));
  if (fill) format.fill = fill;
  // Word counts in half points: 24 gives 12. A missing size becomes 0 and is left out.
  const halfPoints = Number(value("sz"));
  if (halfPoints) format.size = halfPoints / 2;
  const font = value("rFonts", "ascii");
  if (font) format.font = font;
  const align = attribute(descendants(paragraph, NS.word, "jc")[0], NS.word, "val");
  if (align) format.align = align === "both" ? "justify" : align;
  return format;
}

/** Gives all runs of a paragraph the same changes. */
export function formatWord(paragraph: XmlElement, format: unknown): void {
  // A property that is undefined here was not asked for, and what the file states for it stays.
  const { align, bold, italic, underline, font, size, color, fill } = formatting(format);
  if (align !== undefined) {
    const properties = firstChild(paragraph, "pPr");
    const value = align === "justify" ? "both" : align;
    ensureChild(properties, NS.word, "jc", { val: value }, wordOrder.pPr);
  }
  // Runs nested deeper, as in links, are reached too. In a paragraph without runs only the
  // alignment can change.
  for (const run of descendants(paragraph, NS.word, "r")) {
    const properties = firstChild(run, "rPr");
    const set = (name: string, attributes: Record<string, string | number>) =>
      ensureChild(properties, NS.word, name, attributes, wordOrder.rPr);
    // Off is written out instead of removing the element, since a style could otherwise still make
    // the text bold.
    if (bold !== undefined) set("b", { val: bold ? 1 : 0 });
    if (italic !== undefined) set("i", { val: italic ? 1 : 0 });
    if (underline !== undefined) set("u", { val: underline ? "single" : "none" });
    if (font !== undefined) set("rFonts", { ascii: font, hAnsi: font });
    // Half points must be whole: 10.5 gives 21, and 10.3 is rounded from 20.6 to 21.
    if (size !== undefined) set("sz", { val: Math.round(size * 2) });
    if (color !== undefined) set("color", { val: color });
    if (fill !== undefined) set("shd", { val: "clear", fill });
  }
}

/**
 * Finds the properties or creates them as the first child, because Word's schema wants them ahead
 * of the other content of a paragraph or run.
 */
function firstChild(parent: XmlElement, local: string): XmlElement {
  const found = child(parent, NS.word, local);
  if (found) return found;
  const created = createElement(NS.word, `w:${local}`);
  insertBefore(parent, created, parent.children[0]);
  return created;
}
