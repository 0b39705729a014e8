// Reads the format of a table: its borders, column grid, width and cell margins. The
// styles that it is based on count too, as far as the model can follow them.

import { NS } from "../../../core/office/office-xml";
import {
  attribute,
  child,
  elements,
  givenAttribute,
  isElement,
  type XmlElement,
} from "../../../core/office/xml-tree";
import type { TableAttributes, TableWidth } from "../../model/rich-document";
import { mostColumns } from "../../tables/grid-layout";
import { sum, validateDocumentTableFormat, widestTable } from "../../tables/table-format";
import { hasOnly, margins } from "./table-margins";
import { childValue, points, wordValue, type ImportIssues } from "./word-values";

/**
 * Two readers go over one list of sources, ordered from the most basic style to the table's own
 * `tblPr`. One keeps the last element given for each property, the other the last line given for
 * each side, so the table overrides its styles and a style overrides its base. The grid is read
 * before the width, because an automatic width is accepted only with a grid. What the model can't
 * hold is added to `issues` while reading goes on, and the finished attributes are validated at
 * the end.
 */
type StyleMap = ReadonlyMap<string, XmlElement>;
type FormatOptions = { issues: ImportIssues; styleMap: StyleMap };

export function importWordTableFormat(
  table: XmlElement,
  { issues, styleMap }: FormatOptions,
): TableAttributes {
  const own = child(table, NS.word, "tblPr");
  // The id can still be "" here, when the table names no style and the file has no default one.
  // The chain is then empty and only the table's own properties count.
  const styleId = childValue(own, "tblStyle") || defaultTableStyle(styleMap);
  const styles = styleChain(styleId, { issues, styleMap });
  const sources = [...styles.map((style) => child(style, NS.word, "tblPr")), own];
  const effective = new Map<string, XmlElement>();
  for (const source of sources) readSource(source, effective, { issues, isOwn: source === own });

  const attrs: TableAttributes = {};
  // Only the table's own margins are taken. Those of a style are reported by `readSource` and go
  // no further.
  const ownMargins = margins(child(own, NS.word, "tblCellMar"), issues);
  if (ownMargins) attrs.wordTableMargins = ownMargins;
  // This is the look of the sides that no source mentions. It goes by the id alone, so it holds
  // for "TableGrid" even when the file doesn't define that style.
  const start = styleId === "TableGrid" ? "single-auto" : "none";
  attrs.wordTableBorderMode = borderMode(sources, start, issues);
  const grid = columnGrid(child(table, NS.word, "tblGrid"), issues);
  if (grid.length > 0) attrs.wordTableGrid = grid;
  const width = tableWidth(effective.get("tblW"), grid.length > 0, issues);
  if (width) attrs.wordTableWidth = width;
  attrs.wordTableAutoFit = isAutoFit(effective.get("tblLayout"), issues);
  return checkedFormat(attrs, issues);
}

function checkedFormat(attrs: TableAttributes, issues: ImportIssues): TableAttributes {
  try {
    return validateDocumentTableFormat(attrs);
  } catch {
    issues.add("unsupported table width or grid");
    // The failure doesn't tell which of the two was refused, so both go, and the borders, margins
    // and sizing are kept.
    const { wordTableGrid, wordTableWidth, ...others } = attrs;
    return others;
  }
}

// ── Styles ───────────────────────────────────────────────────────────────────

/** These two look the same in every file, so they need not be in it. */
const plainStyles = ["NormalTable", "TableGrid"];
/**
 * A longer chain is cut here and reported with the same phrase as a circle.
 */
const mostStyles = 32;

/**
 * `tblPr` is accepted here because `readSource` checks its content part by part. Another child,
 * such as `rPr`, makes the table count as styled.
 */
const knownInStyle = new Set(
  "name basedOn next link uiPriority semiHidden unhideWhenUsed qFormat rsid tblPr".split(" "),
);

/**
 * The answer is kept for each style map, so the search runs once however many tables share it. It
 * relies on the map not changing after the first table is read.
 */
const defaults = new WeakMap<StyleMap, string>();

function defaultTableStyle(styleMap: StyleMap): string {
  const known = defaults.get(styleMap);
  // "" is a valid remembered answer, for a file without a default, so the test is against
  // undefined and not for an empty value.
  if (known !== undefined) return known;
  const isDefault = (style: XmlElement) =>
    attribute(style, NS.word, "type") === "table" && attribute(style, NS.word, "default") === "1";
  const id = [...styleMap].find(([, style]) => isDefault(style))?.[0] ?? "";
  defaults.set(styleMap, id);
  return id;
}

/** The style with those that it is based on, the first of them first. */
function styleChain(styleId: string, { issues, styleMap }: FormatOptions): XmlElement[] {
  // Insertion order matters: the map runs from the given style to its bases, and is reversed below
  // so that bases are read first.
  const chain = new Map<string, XmlElement>();
  for (let id = styleId; id !== "";) {
    const style = styleMap.get(id);
    // With A based on B and B based on A, both are added, then A turns up again: the issue is
    // raised and the loop stops with A and B kept. A plain style that isn't in the file ends the
    // chain without an issue.
    if (chain.has(id) || chain.size >= mostStyles) issues.add("circular table styles");
    else if (!style && !plainStyles.includes(id)) issues.add("missing table style");
    if (!style || chain.has(id) || chain.size >= mostStyles) break;
    chain.set(id, style);
    id = childValue(style, "basedOn");
  }
  const styles = [...chain.values()].reverse();
  const isPlain = (part: XmlElement) => part.namespace === NS.word && knownInStyle.has(part.local);
  if (
    (styleId !== "" && !plainStyles.includes(styleId)) ||
    !styles.flatMap(elements).every(isPlain)
  )
    issues.add("styled tables");
  return styles;
}

// ── Properties ───────────────────────────────────────────────────────────────

const known = new Set(["tblW", "tblLook", "tblStyle", "tblBorders", "tblLayout", "tblCellMar"]);

/** Adds what one source says. The last source to speak of a property decides it. */
function readSource(
  source: XmlElement | undefined,
  effective: Map<string, XmlElement>,
  { issues, isOwn }: { issues: ImportIssues; isOwn: boolean },
): void {
  // The set is new for each source, so a table that repeats a property of its style isn't a
  // duplicate. Within one source, the later part still wins.
  const seen = new Set<string>();
  for (const part of elements(source)) {
    const { namespace, local } = part;
    if (seen.has(local)) issues.add("duplicate table formatting");
    seen.add(local);
    // A known name only avoids an issue. Of what is stored, the caller reads just `tblW` and
    // `tblLayout`; borders, margins and the style's id are read from the sources directly.
    if (namespace !== NS.word || !known.has(local)) issues.add(`table formatting: ${local}`);
    else if (local === "tblCellMar" && !isOwn) issues.add("table style cell margins");
    else effective.set(local, part);
  }
}

function columnGrid(element: XmlElement | undefined, issues: ImportIssues): number[] {
  const columns = elements(element);
  const widths = columns.map((column) => Number(attribute(column, NS.word, "w")));
  // A table without a grid passes with an empty list and no issue. A width that is missing or no
  // number fails, and one bad column rejects the whole grid.
  const isGrid =
    columns.every((column) => isElement(column, NS.word, "gridCol")) &&
    widths.every((width) => Number.isInteger(width) && width > 0) &&
    widths.length <= mostColumns &&
    sum(widths) <= widestTable;
  if (isGrid) return widths;
  issues.add("invalid table column grid");
  return [];
}

function tableWidth(
  element: XmlElement | undefined,
  hasGrid: boolean,
  issues: ImportIssues,
): TableWidth | undefined {
  const type = givenAttribute(element, NS.word, "type") ?? "auto";
  const width = attribute(element, NS.word, "w");
  if (type === "pct") {
    // A plain number counts fiftieths of a percent, so "2500" and "50%" both give 50.
    const value = width.endsWith("%") ? Number(width.slice(0, -1)) : Number(width) / 50;
    return { kind: "percent", value };
  }
  if (type === "dxa") return { kind: "points", value: points(width) };
  // A missing element also ends up here, as "auto" with a width of 0.
  const isAutomatic = type === "auto" && Number(width) === 0;
  if (isAutomatic && hasGrid) return { kind: "auto", value: 0 };
  issues.add(
    isAutomatic ? "automatic table width without a column grid" : "unsupported table width",
  );
  return undefined;
}

function isAutoFit(element: XmlElement | undefined, issues: ImportIssues): boolean {
  const layout = wordValue(element) || attribute(element, NS.word, "type");
  if (!["", "fixed", "autofit"].includes(layout)) issues.add("unsupported table sizing");
  return layout !== "fixed";
}

// ── Borders ──────────────────────────────────────────────────────────────────

type BorderMode = NonNullable<TableAttributes["wordTableBorderMode"]>;

const sides = ["top", "left", "bottom", "right", "insideH", "insideV"];

/** The model has one look for all lines of a table. */
function borderMode(
  sources: readonly (XmlElement | undefined)[],
  start: BorderMode,
  issues: ImportIssues,
): BorderMode {
  const lines = new Map<string, XmlElement>();
  for (const source of sources) {
    const seen = new Set<string>();
    for (const line of elements(child(source, NS.word, "tblBorders"))) {
      if (seen.has(line.local)) issues.add("duplicate table borders");
      seen.add(line.local);
      if (line.namespace === NS.word && sides.includes(line.local)) lines.set(line.local, line);
      else issues.add("custom table borders or cell margins");
    }
  }
  // When nobody speaks of lines, there is nothing to compare and no issue to raise.
  if (lines.size === 0) return start;
  // Sides left out take part with the starting look. A black top line alone, with "none" for the
  // start, gives two modes, so it is reported and "none" is returned.
  const modes = new Set(
    sides.map((side) => {
      const line = lines.get(side);
      return line ? lineMode(line) : start;
    }),
  );
  const [mode] = modes;
  // Six unsupported lines also give a set of one, but it holds undefined, hence the second test.
  if (modes.size === 1 && mode) return mode;
  issues.add("custom table borders or cell margins");
  return start;
}

function lineMode(line: XmlElement): BorderMode | undefined {
  const given = (name: string) => attribute(line, NS.word, name);
  if (!hasOnly(line, ["val", "sz", "color", "space"])) return undefined;
  const style = given("val");
  // An absent line is settled before its size, space and color are looked at, since they have no
  // effect on it.
  if (style === "nil" || style === "none") return "none";
  const isHalfPoint = Number(given("sz")) === 4; // eighths of a point
  if (style !== "single" || !isHalfPoint || Number(given("space")) !== 0) return undefined;
  const color = given("color").toLowerCase();
  if (color === "" || color === "auto") return "single-auto";
  return color === "000000" ? "single-black" : undefined;
}
