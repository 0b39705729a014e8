// Reads and changes the look of a cell in the styles part of a workbook. A change
// never touches a style that other cells use: it adds new ones at the end.

import { fail } from "../../model/fail";
import { formatting, type CellFormatting, type NumberFormatting } from "../../model/formatting";
import { NS } from "../office-xml";
import { ensureChild } from "../xml/ensure-child";
import {
  append,
  attribute,
  child,
  copyNode,
  createElement,
  elements,
  removeNode,
  setAttribute,
  type XmlDocument,
  type XmlElement,
} from "../xml/xml-tree";

/** The look of a cell or a paragraph, as files state it. */
export type StatedFormat = {
  bold?: true;
  italic?: true;
  underline?: true;
  color?: string; // "#" and six digits
  fill?: string;
  font?: string;
  size?: number; // in points
  align?: string;
  numberFormat?: NumberFormatting;
};

const numberFormatIds: Record<NumberFormatting, string> = {
  general: "0",
  number: "2",
  currency: "7",
  percent: "10",
  date: "14",
  text: "49",
};

export const mostFormats = 4000;

const stylesOrder =
  "numFmts fonts fills borders cellStyleXfs cellXfs cellStyles dxfs tableStyles colors extLst".split(
    " ",
  );
export const fontOrder =
  "b i strike condense extend outline shadow u vertAlign sz color name family charset scheme".split(
    " ",
  );
const formatOrder = ["alignment", "protection", "extLst"];

/** The looks of a workbook's cells. Each style is read once, however many cells have it. */
export function cellFormats(styles: XmlDocument | undefined): (cell: XmlElement) => StatedFormat {
  const list = (name: string) => elements(child(styles?.root, NS.sheet, name));
  const [formats, fonts, fills] = [list("cellXfs"), list("fonts"), list("fills")];
  const known = new Map<string, StatedFormat>();
  return (cell) => {
    const style = attribute(cell, "", "s") || "0";
    let format = known.get(style);
    if (!format) known.set(style, (format = readFormat(formats[Number(style)], fonts, fills)));
    return format;
  };
}

function readFormat(
  format: XmlElement | undefined,
  fonts: XmlElement[],
  fills: XmlElement[],
): StatedFormat {
  if (!format) return {};
  const font = fonts[Number(attribute(format, "", "fontId"))];
  const fill = fills[Number(attribute(format, "", "fillId"))];
  const value = (name: string, key = "val") => attribute(child(font, NS.sheet, name), "", key);
  const stated: StatedFormat = {};
  if (isOn(child(font, NS.sheet, "b"))) stated.bold = true;
  if (isOn(child(font, NS.sheet, "i"))) stated.italic = true;
  if (isOn(child(font, NS.sheet, "u"))) stated.underline = true;
  const background = solidColour(child(fill, NS.sheet, "patternFill"));
  const color =
    opaque(value("color", "rgb")) ?? (background && white(child(font, NS.sheet, "color")));
  if (color) stated.color = color;
  const size = Number(value("sz"));
  if (size) stated.size = size;
  if (value("name")) stated.font = value("name");
  if (background) stated.fill = background;
  const align = attribute(child(format, NS.sheet, "alignment"), "", "horizontal");
  if (align) stated.align = align;
  const id = attribute(format, "", "numFmtId") || "0";
  const category = Object.entries(numberFormatIds).find(([, known]) => known === id)?.[0];
  stated.numberFormat = (category as NumberFormatting | undefined) ?? "general";
  return stated;
}

function isOn(switched: XmlElement | undefined): boolean {
  return switched !== undefined && !["0", "false", "none"].includes(attribute(switched, "", "val"));
}

/** The first colour of a pattern draws its dots and lines, and only fills the cell when it is solid. */
function solidColour(pattern: XmlElement | undefined): string | undefined {
  if (attribute(pattern, "", "patternType") !== "solid") return undefined;
  return opaque(attribute(child(pattern, NS.sheet, "fgColor"), "", "rgb"));
}

/**
 * White text usually is the paper's colour of the theme, its first. It counts on a fill that
 * we know, where black could not be read; on any other it would vanish.
 */
function white(color: XmlElement | undefined): string | undefined {
  const isPaper = attribute(color, "", "theme") === "0" && !Number(attribute(color, "", "tint"));
  return isPaper ? "#FFFFFF" : undefined;
}

/** "FF1A2B3C" is the colour "#1A2B3C". */
function opaque(argb: string): string | undefined {
  return /^[0-9A-Fa-f]{8}$/.test(argb) ? `#${argb.slice(2)}` : undefined;
}

/** Gives a cell a look of its own: its present one with the changes. */
export function formatCell(styles: XmlDocument, cell: XmlElement, format: unknown): void {
  const change = formatting(format);
  const list = (name: string) => ensureChild(styles.root, NS.sheet, name, {}, stylesOrder);
  const formats = list("cellXfs");
  const known = elements(formats);
  if (known.length > mostFormats) fail(413, "Workbook has too many formats");
  const present = known[Number(attribute(cell, "", "s") || "0")];
  if (!present) return fail(400, "Workbook style is invalid");
  const changed = copyNode(present);

  const { bold, italic, underline, font, size, color, fill, align, numberFormat } = change;
  if ([bold, italic, underline, font, size, color].some((each) => each !== undefined)) {
    const fonts = list("fonts");
    const original = elements(fonts)[Number(attribute(present, "", "fontId"))];
    setAttribute(changed, "", "fontId", addTo(fonts, changedFont(original, change)));
    setAttribute(changed, "", "applyFont", "1");
  }
  if (fill !== undefined) {
    const pattern = createElement(NS.sheet, "patternFill", { patternType: "solid" }, [
      createElement(NS.sheet, "fgColor", { rgb: `FF${fill}` }),
      createElement(NS.sheet, "bgColor", { indexed: "64" }),
    ]);
    const filled = createElement(NS.sheet, "fill", {}, [pattern]);
    setAttribute(changed, "", "fillId", addTo(list("fills"), filled));
    setAttribute(changed, "", "applyFill", "1");
  }
  if (align !== undefined) {
    ensureChild(changed, NS.sheet, "alignment", { horizontal: align }, formatOrder);
    setAttribute(changed, "", "applyAlignment", "1");
  }
  if (numberFormat !== undefined) {
    setAttribute(changed, "", "numFmtId", numberFormatIds[numberFormat]);
    setAttribute(changed, "", "applyNumberFormat", "1");
  }
  setAttribute(cell, "", "s", addTo(formats, changed));
}

function changedFont(
  original: XmlElement | undefined,
  { bold, italic, underline, font: name, size, color }: CellFormatting,
): XmlElement {
  const font = original ? copyNode(original) : createElement(NS.sheet, "font");
  const set = (local: string, value: string | number) =>
    ensureChild(font, NS.sheet, local, { val: value }, fontOrder);
  if (bold !== undefined) set("b", bold ? 1 : 0);
  if (italic !== undefined) set("i", italic ? 1 : 0);
  if (underline !== undefined) set("u", underline ? "single" : "none");
  if (name !== undefined) {
    set("name", name);
    // The scheme names a font of the theme, which would win over the new name.
    const scheme = child(font, NS.sheet, "scheme");
    if (scheme) removeNode(scheme);
  }
  if (size !== undefined) set("sz", size);
  if (color !== undefined) {
    const colored = ensureChild(font, NS.sheet, "color", {}, fontOrder);
    colored.attributes = [];
    setAttribute(colored, "", "rgb", `FF${color}`);
  }
  return font;
}

/** Adds an entry to a counted list and gives its index. */
function addTo(list: XmlElement, entry: XmlElement): number {
  append(list, entry);
  const count = elements(list).length;
  setAttribute(list, "", "count", count);
  return count - 1;
}
