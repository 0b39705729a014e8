// Strict workbooks may store dates as text. Worksheets here hold them as serial
// numbers, shown by a date format.

import { strictWorksheetDate, type WorksheetDate } from "../../model/strict-worksheet-date";
import type { OfficeFiles } from "../office-files";
import { officeKinds } from "../office-kinds";
import { NS, parseOfficeXml } from "../office-xml";
import { parseLargeXml } from "../xml/bounded-xml";
import { packXml } from "../xml/write-xml";
import {
  append,
  attribute,
  child,
  copyNode,
  descendants,
  elements,
  givenAttribute,
  setAttribute,
  setText,
  textContent,
  type XmlElement,
} from "../xml/xml-tree";

const stylesPart = "xl/styles.xml";
const mostStyles = 4000;
/**
 * Both are numFmtId values, kept as strings because they are written as attributes. No numFmt
 * element is added for them.
 */
const dateFormat = "14";
const dateTimeFormat = "22";

/** Works on a workbook that is already translated. */
export function normalizeDateCells(files: OfficeFiles): void {
  // The serial of a date depends on the workbook's date system, so this has to be known before a
  // cell is converted.
  const date1904 = readDateSystem(files);
  const stylesXml = files.get(stylesPart);
  const styles = stylesXml && parseOfficeXml(stylesXml, "Workbook styles");
  const dateStyles = new DateStyles(child(styles?.root, NS.sheet, "cellXfs"));
  for (const [name, bytes] of files) {
    if (!/^xl\/worksheets\/[^/]+\.xml$/.test(name)) continue;
    const sheet = parseLargeXml(bytes, "Worksheet XML");
    const cells = descendants(sheet.root, NS.sheet, "c").filter(
      (cell) => attribute(cell, "", "t") === "d",
    );
    // Changes the cells inside the parsed sheet. The number has to come first, because the style
    // depends on whether the date has a time.
    for (const cell of cells) {
      const date = makeNumeric(cell, date1904);
      setAttribute(cell, "", "s", dateStyles.styleFor(cell, date));
    }
    // A sheet without such cells keeps its bytes. Setting a name that the map already has does not
    // make the loop visit it again.
    if (cells.length > 0) files.set(name, packXml(sheet));
  }
  // The sheets share one style table, so it is written once, after the last of them, and only if a
  // style was added.
  if (styles && dateStyles.haveGrown) files.set(stylesPart, packXml(styles));
}

function readDateSystem(files: OfficeFiles): boolean {
  const { root } = parseOfficeXml(files.get(officeKinds.workbook.mainPart), "Workbook");
  // A missing element or attribute counts as "0", which means the 1904 system is off.
  const stated = givenAttribute(child(root, NS.sheet, "workbookPr"), "", "date1904") ?? "0";
  if (!["0", "1", "false", "true"].includes(stated))
    throw new Error("Invalid Strict workbook date system. The original is unchanged.");
  return stated === "1" || stated === "true";
}

/**
 * Reads the date before it changes type and text, and returns it so that the caller can choose a
 * style.
 */
function makeNumeric(cell: XmlElement, date1904: boolean): WorksheetDate {
  const value = child(cell, NS.sheet, "v");
  const date = strictWorksheetDate(textContent(value), date1904);
  setAttribute(cell, "", "t", "n");
  setText(value!, String(date.serial)); // without one there was no date
  return date;
}

/** Finds or adds the styles that show a number as a date, one for each original style. */
class DateStyles {
  haveGrown = false;
  readonly #list: XmlElement | undefined;
  readonly #known: XmlElement[];
  readonly #added = new Map<string, number>();

  /**
   * The position of a style in this array is the index that cells use in their "s", so new styles
   * may only go at the end.
   */
  constructor(list: XmlElement | undefined) {
    this.#list = list;
    this.#known = elements(list);
  }

  /**
   * Gives the cell's own style back if that already has a number format, otherwise the index of a
   * copy with a date format.
   */
  styleFor(cell: XmlElement, { hasTime }: WorksheetDate): string | number {
    if (!this.#list)
      throw new Error(
        "This Strict date workbook has no supported style table. The original is unchanged.",
      );
    // A cell without "s" uses style 0.
    const style = givenAttribute(cell, "", "s") ?? "0";
    const original = /^[0-9]+$/.test(style) ? this.#known[Number(style)] : undefined;
    if (!original) throw new Error("Invalid Strict date style.");
    // Any other number format is kept as it is, even if it is not a date format.
    if (!["", "0"].includes(attribute(original, "", "numFmtId"))) return style;

    const format = hasTime ? dateTimeFormat : dateFormat;
    // Number makes "01" and "1" the same style. Style 0 can get two copies: "0 14" for plain dates
    // and "0 22" for dates with a time.
    const key = `${Number(style)} ${format}`;
    const added = this.#added.get(key) ?? this.#add(original, format);
    this.#added.set(key, added);
    return added;
  }

  #add(original: XmlElement, format: string): number {
    // Taken before the push, so it is the place of the new style: with two styles in the table,
    // the first one added gets index 2.
    const index = this.#known.length;
    if (index >= mostStyles)
      throw new Error(
        "This Strict workbook has too many date styles for conversion. The original is unchanged.",
      );
    // A copy, because cells with plain numbers may use the original too and must not start to show
    // dates.
    const style = copyNode(original);
    setAttribute(style, "", "numFmtId", format);
    setAttribute(style, "", "applyNumberFormat", "1");
    append(this.#list!, style);
    this.#known.push(style);
    setAttribute(this.#list!, "", "count", this.#known.length);
    this.haveGrown = true;
    return index;
  }
}
