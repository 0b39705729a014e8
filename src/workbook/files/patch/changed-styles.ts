// Gives cells of a foreign package a new look. Whatever their present look has that the
// model doesn't know, such as borders, stays. However many cells get the same change,
// the styles part gains one style for it.

import { fontOrder, formatCell } from "../../../core/office/edit/cell-format";
import { NS, setChild } from "../../../core/office/office-xml";
import {
  attribute,
  child,
  elements,
  setAttribute,
  setChildren,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml-tree";
import type { CellFormat } from "../../model/workbook-model";
import { sameValue } from "../../model/same-value";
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
const fields = Object.keys(defaults) as (keyof CellFormat)[];
const fontFields = ["bold", "italic", "underline", "color", "font", "size"] as const;

export class ChangedStyles {
  readonly #styles: XmlDocument | undefined;
  readonly #known = new Map<string, string>();

  constructor(styles: XmlDocument | undefined) {
    this.#styles = styles;
  }

  get isChanged(): boolean {
    return this.#known.size > 0;
  }

  change(cell: XmlElement, before: CellFormat = {}, after: CellFormat = {}): void {
    const changed = fields.filter((field) => !sameValue(before[field], after[field]));
    if (changed.length === 0) return;
    const change: CellFormat = Object.fromEntries(
      changed.map((field) => [field, after[field] ?? defaults[field]]),
    );
    this.#restyle(cell, JSON.stringify(change), (styles) => {
      const { numberFormat, formatCode, wrap, ...basic } = change;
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
    });
  }

  /**
   * Gives a new cell the font, fill and border that its empty row or column had. A number
   * format would change what is typed into it.
   */
  inherit(cell: XmlElement, style: string): void {
    if (!this.#styles) return;
    const records = elements(child(this.#styles.root, NS.sheet, "cellXfs"));
    const [plain, inherited] = [records[0], records[Number(style)]];
    const looks = ["fontId", "fillId", "borderId"];
    const look = (record: XmlElement) => looks.map((name) => attribute(record, "", name) || "0");
    if (!plain || !inherited || sameValue(look(plain), look(inherited))) return;
    this.#restyle(cell, `from ${style}`, (styles) => {
      formatCell(styles, cell, {});
      const record = styleRecord(styles, cell)!;
      for (const name of looks)
        setAttribute(record, "", name, attribute(inherited, "", name) || "0");
      for (const name of ["applyFont", "applyFill", "applyBorder"])
        setAttribute(record, "", name, "1");
    });
  }

  #restyle(cell: XmlElement, change: string, make: (styles: XmlDocument) => void): void {
    if (!this.#styles)
      throw new Error(
        "This workbook has no style table. Save a new Tamwick workbook before changing its formatting.",
      );
    const key = `${attribute(cell, "", "s") || "0"} ${change}`;
    const known = this.#known.get(key);
    if (known !== undefined) return setAttribute(cell, "", "s", known);
    make(this.#styles);
    this.#known.set(key, attribute(cell, "", "s"));
  }
}

function styleRecord(styles: XmlDocument, cell: XmlElement): XmlElement | undefined {
  const style = Number(attribute(cell, "", "s"));
  return elements(child(styles.root, NS.sheet, "cellXfs"))[style];
}

/** Programs take a file for damaged whose fonts have their properties in another order. */
export function orderChangedWorkbookFont(styles: XmlDocument, cell: XmlElement): void {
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
