// What the styles of an OpenDocument spreadsheet say of its cells and columns. A cell names a
// style, and that one the data style that holds its number format.

import {
  attribute,
  childrenNamed,
  elements,
  isElement,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { dataStyleCode, dateCode } from "./data-styles/read-data-style";
import { ods } from "./open-document";

/** All by the names of styles. */
export type CellStyles = {
  codes: ReadonlyMap<string, string>; // number formats, where they aren't General
  dates: ReadonlySet<string>; // those that show dates or times
  columnWidths: ReadonlyMap<string, number>; // in points
};

/** `roots` are those of styles.xml, if there is one, and of content.xml. */
export function readCellStyles(roots: readonly XmlElement[]): CellStyles {
  const all = roots.flatMap(styleElements);
  const dataStyles = readDataStyles(all.filter(({ namespace }) => namespace === ods.number));
  const dataCodes = new Map(
    [...dataStyles].map(([name, style]) => [
      name,
      dataStyleCode(style, (other) => dataStyles.get(other)),
    ]),
  );
  const codes = new Map<string, string>();
  const dates = new Set<string>();
  const columnWidths = new Map<string, number>();
  for (const style of all) {
    if (!isElement(style, ods.style, "style")) continue;
    const name = attribute(style, ods.style, "name");
    const dataName = attribute(style, ods.style, "data-style-name");
    const parent = attribute(style, ods.style, "parent-style-name");
    const code = dataName ? dataCodes.get(dataName) : codes.get(parent);
    if (code && code !== "General") codes.set(name, code);
    if (code && dataName && isDateStyle(dataStyles.get(dataName)!)) dates.add(name);
    const width = columnWidth(style);
    if (width) columnWidths.set(name, width);
  }
  return { codes, dates, columnWidths };
}

function styleElements(root: XmlElement): XmlElement[] {
  return elements(root)
    .filter(({ local }) => local === "styles" || local === "automatic-styles")
    .flatMap(elements);
}

function readDataStyles(styles: readonly XmlElement[]): Map<string, XmlElement> {
  const byName = new Map<string, XmlElement>();
  for (const style of styles) {
    const name = attribute(style, ods.style, "name");
    const other = byName.get(name);
    if (other && isDateStyle(other) && isDateStyle(style) && dateCode(other) !== dateCode(style))
      throw new Error("Ambiguous OpenDocument date style.");
    byName.set(name, style);
  }
  return byName;
}

function isDateStyle({ local }: XmlElement): boolean {
  return local === "date-style" || local === "time-style";
}

const pointsPerUnit: Record<string, number> = {
  pt: 1,
  in: 72,
  cm: 72 / 2.54,
  mm: 7.2 / 2.54,
  px: 0.75,
  pc: 12,
};

function columnWidth(style: XmlElement): number | undefined {
  const [properties] = childrenNamed(style, ods.style, "table-column-properties");
  const [, number, unit] =
    /^([\d.]+)(pt|in|cm|mm|px|pc)$/.exec(attribute(properties, ods.style, "column-width")) ?? [];
  return unit ? Number(number) * pointsPerUnit[unit]! : undefined;
}
