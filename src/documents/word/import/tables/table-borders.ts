// Reads the lines of a table. The model has one look for all of them.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  child,
  childrenNamed,
  elements,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import type { TableAttributes } from "../../../model/rich-document";
import { hasOnly, type ImportIssues } from "../word-values";

export type BorderMode = NonNullable<TableAttributes["wordTableBorderMode"]>;

/** What a `tblPr` says of lines, by their sides, and what is wrong with it. */
export type TableLines = { bySide: ReadonlyMap<string, XmlElement>; phrases: ReadonlySet<string> };

const sides = ["top", "left", "bottom", "right", "insideH", "insideV"];
const custom = "custom table borders or cell margins";

export function readLines(properties: XmlElement | undefined): TableLines {
  const bySide = new Map<string, XmlElement>();
  const phrases = new Set<string>();
  const seen = new Set<string>();
  for (const line of elements(child(properties, NS.word, "tblBorders"))) {
    if (seen.has(line.local)) phrases.add("duplicate table borders");
    seen.add(line.local);
    if (line.namespace === NS.word && sides.includes(line.local)) bySide.set(line.local, line);
    else phrases.add(custom);
  }
  return { bySide, phrases };
}

/** The later lines replace the earlier ones, side by side. */
export function joinLines(all: readonly TableLines[]): TableLines {
  return {
    bySide: new Map(all.flatMap(({ bySide }) => [...bySide])),
    phrases: new Set(all.flatMap(({ phrases }) => [...phrases])),
  };
}

/** `start` is the look of the sides that nobody speaks of. */
export function borderMode(
  { bySide, phrases }: TableLines,
  start: BorderMode,
  issues: ImportIssues,
): BorderMode {
  for (const phrase of phrases) issues.add(phrase);
  if (bySide.size === 0) return start;
  const lines = sides.map((side) => bySide.get(side));
  const [mode, ...others] = new Set(lines.map((line) => (line ? lineMode(line) : start)));
  if (mode && others.length === 0) return mode;
  issues.add(custom);
  return start;
}

/** The look of a cell's own lines, where all four are alike. */
export function cellBorderMode(cellProperties: XmlElement | undefined): BorderMode | undefined {
  const lines = child(cellProperties, NS.word, "tcBorders");
  const own = ["top", "left", "bottom", "right"].map((side) => child(lines, NS.word, side));
  const [mode, ...others] = new Set(own.map((line) => line && lineMode(line)));
  return others.length === 0 ? mode : undefined;
}

/** Some programs give the lines of a table to its cells. */
export function modeOfAllCells(table: XmlElement): BorderMode | undefined {
  const cells = childrenNamed(table, NS.word, "tr").flatMap((row) =>
    childrenNamed(row, NS.word, "tc"),
  );
  const modes = new Set(cells.map((cell) => cellBorderMode(child(cell, NS.word, "tcPr"))));
  return modes.size === 1 ? [...modes][0] : undefined;
}

function lineMode(line: XmlElement): BorderMode | undefined {
  const given = (name: string) => attribute(line, NS.word, name);
  if (!hasOnly(line, ["val", "sz", "color", "space"])) return undefined;
  const style = given("val");
  if (style === "nil" || style === "none") return "none";
  const isHalfPoint = Number(given("sz")) === 4; // eighths of a point
  if (style !== "single" || !isHalfPoint || Number(given("space")) !== 0) return undefined;
  const color = given("color").toLowerCase();
  if (color === "" || color === "auto") return "single-auto";
  return color === "000000" ? "single-black" : undefined;
}
