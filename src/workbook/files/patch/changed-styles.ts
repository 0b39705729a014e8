// Gives cells of a foreign package a new look. Whatever their present look has that the
// model doesn't know, such as borders, stays. However many cells get the same change,
// the styles part gains one style for it.

import { sameValue } from "../../../core/model/same-value";
import { NS, setChild } from "../../../core/office/office-xml";
import { fontOrder, formatCell, mostFormats } from "../../../core/office/workbooks/cell-format";
import {
  attribute,
  child,
  createElement,
  elements,
  removeAttribute,
  setAttribute,
  setChildren,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import type { CellFormat } from "../../model/workbook-model";
import { flag } from "../own/worksheet-markup";
import { applyCellNumberFormat } from "./number-format";

/** How a cell looks whose format leaves these out. */
const defaults: Required<CellFormat> = {
  bold: false,
  italic: false,
  underline: false,
  wrap: false,
  color: "#000000",
  fill: "#ffffff",
  font: "Arial",
  size: 11,
  align: "left",
  numberFormat: "general",
  formatCode: "",
};
const fields = Object.keys(defaults) as (keyof typeof defaults)[];
const fontFields = ["bold", "italic", "underline", "color", "font", "size"] as const;

export class ChangedStyles {
  readonly #styles: XmlDocument | undefined;
  /** New styles by the old one and what was changed in it. */
  readonly #changed = new Map<string, string>();
  /** For new cells, by the style of their row or column. */
  readonly #inherited = new Map<string, string>();

  constructor(
    styles: XmlDocument | undefined,
    private readonly defaultFormat: CellFormat = {},
  ) {
    this.#styles = styles;
  }

  get isChanged(): boolean {
    return this.#changed.size > 0 || [...this.#inherited.values()].some(Boolean);
  }

  change(cell: XmlElement, before: CellFormat = {}, after: CellFormat = {}): void {
    const changed = fields.filter((field) => !sameValue(before[field], after[field]));
    if (changed.length === 0) return;
    if (!this.#styles)
      throw new Error(
        "This workbook has no style table. Save a new Tamwick workbook before changing its formatting.",
      );
    const full = { ...defaults, ...this.defaultFormat, ...after };
    const change: CellFormat = Object.fromEntries(changed.map((field) => [field, full[field]]));
    const key = `${attribute(cell, "", "s") || "0"} ${JSON.stringify(change)}`;
    const known = this.#changed.get(key);
    if (known !== undefined) return setAttribute(cell, "", "s", known);
    changeStyle(this.#styles, cell, change, after);
    this.#changed.set(key, attribute(cell, "", "s"));
  }

  /** Gives a new cell the colours and borders that its place had while it was empty. */
  inherit(cell: XmlElement, styleOfPlace: string): void {
    if (!this.#styles || !styleOfPlace) return;
    let style = this.#inherited.get(styleOfPlace);
    if (style === undefined)
      this.#inherited.set(styleOfPlace, (style = inheritedStyle(this.#styles, styleOfPlace)));
    if (style) setAttribute(cell, "", "s", style);
  }

  /** Gives the place of a cell that has gone elsewhere the look of an empty one. Its borders stay. */
  vacate(cell: XmlElement, styleOfPlace: string): void {
    if (!this.#styles) return;
    const border = attribute(styleRecord(this.#styles, cell), "", "borderId") || "0";
    removeAttribute(cell, "", "s");
    this.inherit(cell, styleOfPlace);
    if (border === "0") return;
    const key = `${attribute(cell, "", "s") || "0"} border ${border}`;
    const known = this.#changed.get(key);
    if (known !== undefined) return setAttribute(cell, "", "s", known);
    formatCell(this.#styles, cell, {});
    const record = styleRecord(this.#styles, cell)!;
    setAttribute(record, "", "borderId", border);
    setAttribute(record, "", "applyBorder", "1");
    this.#changed.set(key, attribute(cell, "", "s"));
  }
}

/** The cell gets a style of its own. */
function changeStyle(
  styles: XmlDocument,
  cell: XmlElement,
  { numberFormat, formatCode, wrap, ...basic }: CellFormat,
  after: CellFormat,
) {
  formatCell(styles, cell, basic);
  if (fontFields.some((field) => field in basic)) orderChangedWorkbookFont(styles, cell);
  const record = styleRecord(styles, cell)!;
  if (numberFormat !== undefined || formatCode !== undefined)
    applyCellNumberFormat(styles, record, after);
  if (wrap !== undefined) {
    const place = record.children[0];
    setChild(record, NS.sheet, "alignment", { wrapText: flag(wrap) }, place);
    setAttribute(record, "", "applyAlignment", "1");
  }
}

/**
 * The font, fill and border of a style, without its number format, which would change what
 * is typed. Nothing where that is the usual look, or where there is no room for a style.
 */
function inheritedStyle(styles: XmlDocument, style: string): string {
  const records = elements(child(styles.root, NS.sheet, "cellXfs"));
  const [plain, inherited] = [records[0], records[Number(style)]];
  const looks = ["fontId", "fillId", "borderId"];
  const look = (record: XmlElement) => looks.map((name) => attribute(record, "", name) || "0");
  if (!plain || !inherited || sameValue(look(plain), look(inherited))) return "";
  if (records.length > mostFormats) return "";
  const cell = createElement(NS.sheet, "c");
  formatCell(styles, cell, {});
  const record = styleRecord(styles, cell)!;
  looks.forEach((name, at) => setAttribute(record, "", name, look(inherited)[at]!));
  for (const name of ["applyFont", "applyFill", "applyBorder"]) setAttribute(record, "", name, "1");
  return attribute(cell, "", "s");
}

function styleRecord(styles: XmlDocument, cell: XmlElement): XmlElement | undefined {
  const style = Number(attribute(cell, "", "s"));
  return elements(child(styles.root, NS.sheet, "cellXfs"))[style];
}

/** Programs take a file for damaged whose fonts have their properties in another order. */
function orderChangedWorkbookFont(styles: XmlDocument, cell: XmlElement): void {
  const fonts = elements(child(styles.root, NS.sheet, "fonts"));
  const font = fonts[Number(attribute(styleRecord(styles, cell), "", "fontId"))];
  if (!font) throw new Error("Worksheet font is missing.");
  const properties = elements(font);
  const names = new Set(properties.map(({ local }) => local));
  if (
    font.namespace !== NS.sheet ||
    names.size < properties.length ||
    !properties.every(({ local, namespace }) => namespace === NS.sheet && fontOrder.includes(local))
  )
    throw new Error(
      "Editing this imported font definition is not supported yet. The original file is unchanged.",
    );
  const place = ({ local }: XmlElement) => fontOrder.indexOf(local);
  const others = font.children.filter(({ kind }) => kind !== "element");
  setChildren(font, [...others, ...properties.sort((one, other) => place(one) - place(other))]);
}
