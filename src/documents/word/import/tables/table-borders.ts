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

type BorderMode = NonNullable<TableAttributes["wordTableBorderMode"]>;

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

type Line = BorderMode | "unsupported";
type CellLines = Record<"top" | "left" | "bottom" | "right", Line | undefined>;

function cellLines(cellProperties: XmlElement | undefined): CellLines {
  const lines = child(cellProperties, NS.word, "tcBorders");
  const look = (side: string) => {
    const line = child(lines, NS.word, side);
    return line && (lineMode(line) ?? "unsupported");
  };
  return { top: look("top"), left: look("left"), bottom: look("bottom"), right: look("right") };
}

/** The look of a cell's own lines, where all four are alike. */
export function cellBorderMode(cellProperties: XmlElement | undefined): BorderMode | undefined {
  return commonMode(Object.values(cellLines(cellProperties)));
}

/**
 * Some programs give the lines of a table to its cells. A line between two cells looks the same
 * whether one of them has it or both.
 */
export function modeOfAllCells(table: XmlElement): BorderMode | undefined {
  const rows = childrenNamed(table, NS.word, "tr").map((row) =>
    childrenNamed(row, NS.word, "tc").map((cell) => cellLines(child(cell, NS.word, "tcPr"))),
  );
  const ofRow = (row: number, side: "top" | "bottom") =>
    commonMode(rows[row]?.map((lines) => lines[side]) ?? []);
  return commonMode(
    rows.flatMap((cells, row) =>
      cells.flatMap(({ top, left, bottom, right }, column) => [
        top ?? ofRow(row - 1, "bottom"),
        left ?? cells[column - 1]?.right,
        bottom ?? ofRow(row + 1, "top"),
        right ?? cells[column + 1]?.left,
      ]),
    ),
  );
}

function commonMode(lines: readonly (Line | undefined)[]): BorderMode | undefined {
  const [first, ...others] = new Set(lines);
  return first === "unsupported" || others.length > 0 ? undefined : first;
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
