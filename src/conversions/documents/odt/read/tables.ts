// Reads tables with their column grid. A table comes out exactly as it was meant, or the
// file is refused.

import { givenAttribute, type XmlElement } from "../../../../core/office/xml/xml-tree";
import type {
  BlockNode,
  CellNode,
  TableAttributes,
  TableNode,
  TableWidth,
} from "../../../../documents/model/rich-document";
import { sides } from "../../../../documents/tables/cell-margins";
import { documentTableGridFromProportions } from "../../../../documents/tables/column-widths";
import { documentTableGridLayout } from "../../../../documents/tables/grid-layout";
import {
  sum,
  validateDocumentTableFormat,
  widestTable,
} from "../../../../documents/tables/table-format";
import { ns, odtLength } from "../vocabulary";
import { odtTextBudget, type OdtImportBudget } from "./inline-text";
import { onlyAttributes, placeCells, tableStructure, type PlacedCell } from "./table-structure";
import { saysNothing } from "./says-nothing";
import { readTableStyles, refuseTable, type TableStyle } from "./table-styles";

/**
 * The outermost table has depth 0 and the check is for more than 16, so seventeen tables may stand
 * in one another and the eighteenth is refused.
 */
const deepestTable = 16; // tables around it
const largestProportion = 1_000_000;

/** Where a table stands: the width it may take, and how many tables are around it. */
export type TablePlace = { availableTwips: number; depth: number };

/**
 * Reads the blocks of one cell. The place it gets has the width of the cell's columns and a depth
 * one higher than the table's; it must go on to the tables inside, or their depth would start
 * again at 0.
 */
type ReadBlocks = (cell: XmlElement, place: TablePlace) => BlockNode[];

type BorderMode = TableAttributes["wordTableBorderMode"];

/** A reader for all tables of one file. It takes the roots of both parts. */
export function odtTableReader(
  content: XmlElement,
  styles: XmlElement | undefined,
  budget: OdtImportBudget = odtTextBudget(),
) {
  const styleOf = readTableStyles(content, styles);

  return (
    element: XmlElement,
    readBlocks: ReadBlocks,
    { availableTwips = 9_360, depth = 0 }: Partial<TablePlace> = {},
  ): TableNode => {
    if (depth > deepestTable) refuseTable();
    const given = onlyAttributes(element, [
      "table:name",
      "table:style-name",
      "table:default-cell-style-name",
      "table:template-name", // its look stands in the styles of the cells
    ]);
    const look = styleOf("table", given.get("table:style-name"));
    checkLook(look);
    const { columns, rows } = tableStructure(element, budget);
    const columnStyles = columns.map((column) =>
      styleOf("table-column", givenAttribute(column, ns.table, "style-name")),
    );
    const grid = columnWidths(columnStyles, look, availableTwips);

    // The cell's own style comes first, then the default of the column where it starts, then that
    // of the table. A cell over columns 1 and 2 looks only at column 1.
    const cellStyle = ({ element: cell, column }: PlacedCell) =>
      styleOf(
        "table-cell",
        givenAttribute(cell, ns.table, "style-name") ??
          givenAttribute(columns[column], ns.table, "default-cell-style-name") ??
          given.get("table:default-cell-style-name"),
      );
    // What stands in the cell may take the sum of the spanned columns: with a grid of 2000, 3000
    // and 4000, a cell at column 1 with colspan 2 offers 7000 twips. Cell margins aren't taken
    // off. A cell without blocks gets an empty paragraph, so its content is never an empty list.
    const readCell = (cell: PlacedCell, type: CellNode["type"]): CellNode => {
      const { column, colspan, rowspan } = cell;
      const inner = sum(grid.slice(column, column + colspan));
      const content = readBlocks(cell.element, { availableTwips: inner, depth: depth + 1 });
      return {
        type,
        attrs: { colspan, rowspan, wordCellMargins: marginsOf(cellStyle(cell)) },
        content: content.length > 0 ? content : [{ type: "paragraph" }],
      };
    };

    const placed = placeCells({ columns, rows }, budget);
    // The attributes are worked out before the content, so mixed borders refuse the table before
    // the blocks of its cells are read.
    const table: TableNode = {
      type: "table",
      attrs: {
        wordTableGrid: grid,
        wordTableWidth: tableWidth(look, grid),
        wordTableAutoFit: isAutoFit(columnStyles),
        wordTableBorderMode: borderMode(placed, cellStyle),
      },
      content: rows.map(({ element: row, isHeader }, i) => {
        styleOf("table-row", givenAttribute(row, ns.table, "style-name")); // refuses a look
        const type = isHeader ? "tableHeader" : "tableCell";
        return { type: "tableRow", content: placed[i]!.map((cell) => readCell(cell, type)) };
      }),
    };
    validateDocumentTableFormat(table.attrs!);
    documentTableGridLayout(table);
    return table;
  };
}

function checkLook(look: TableStyle): void {
  const isOneOf = (name: string, ...values: string[]) =>
    !look.has(name) || values.includes(look.get(name)!);
  const isSupported =
    isOneOf("table:align", "left", "margins") &&
    isOneOf("table:border-model", "collapsing", "separating") &&
    isOneOf("style:writing-mode", "lr-tb");
  if (!isSupported) refuseTable();
}

/** In twips (1/1440 inch), as all widths here. */
function lengthOf(style: TableStyle, name: string): number | undefined {
  const text = style.get(name);
  if (text === undefined) return undefined;
  // Text that is no length counts as 0 and fails the range check, which looks at the value before
  // rounding: "1in" gives 1440, but "0.03pt" is 0.6 twips and refuses, though it would round to 1.
  const twips = odtLength(text) ?? 0;
  return twips >= 1 && twips <= widestTable ? Math.round(twips) : refuseTable();
}

/**
 * Widths win if all columns have one, then proportions if all have one; a mixture refuses. Both
 * lists are read before the choice, so a malformed proportion refuses the table even where the
 * widths would do.
 */
function columnWidths(columns: TableStyle[], look: TableStyle, availableTwips: number): number[] {
  const widths = columns.map((column) => lengthOf(column, "style:column-width"));
  const proportions = columns.map(proportionOf);
  const total = lengthOf(look, "style:width") ?? availableTwips;
  const grid = isComplete(widths)
    ? widths
    : isComplete(proportions)
      ? documentTableGridFromProportions(proportions, total)
      : refuseTable();
  return sum(grid) <= widestTable ? grid : refuseTable();
}

function isComplete(values: (number | undefined)[]): values is number[] {
  return !values.includes(undefined);
}

/**
 * The text must be a number with a star: "2.5*" gives 2.5. Other forms count as 0, and 0 is
 * refused like anything above a million.
 */
function proportionOf(column: TableStyle): number | undefined {
  const text = column.get("style:rel-column-width");
  if (text === undefined) return undefined;
  const proportion = /^\+?(?:\d+(?:\.\d+)?|\.\d+)\*$/.test(text) ? Number(text.slice(0, -1)) : 0;
  return proportion > 0 && proportion <= largestProportion ? proportion : refuseTable();
}

/**
 * A relative width wins over an absolute one. Otherwise twips become points, so 9360 gives 468;
 * the sum of the columns stands in where the style has no width.
 */
function tableWidth(look: TableStyle, grid: number[]): TableWidth {
  const relative = look.get("style:rel-width");
  if (relative === undefined)
    return { kind: "points", value: (lengthOf(look, "style:width") ?? sum(grid)) / 20 };
  if (!/^\d+(?:\.\d+)?%$/.test(relative)) refuseTable();
  return { kind: "percent", value: Number(relative.slice(0, -1)) };
}

/** Whether the columns follow their content: all of them or none. */
function isAutoFit(columns: TableStyle[]): boolean {
  // A silent column counts as "true", so one beside a column with "false" gives two values and
  // refuses. Without columns the set is empty, its first value is undefined, and that refuses too.
  const given = new Set(
    columns.map((column) => column.get("style:use-optimal-column-width") ?? "true"),
  );
  if (given.size > 1 || !["true", "false"].includes([...given][0]!)) refuseTable();
  return given.has("true");
}

/**
 * Whether there is a line on every side of each cell or on none. Between two cells, one of them
 * has it: other programs leave it out of the other.
 */
function borderMode(rows: PlacedCell[][], styleOf: (cell: PlacedCell) => TableStyle): BorderMode {
  // Neighbours meet under the same key: a cell in row 0 with rowspan 2 writes its bottom at "2
  // over 0", and the cell below it writes its top there. A line from either is enough.
  const lines = new Map<string, boolean>(); // by their place in the grid
  rows.forEach((cells, top) => {
    for (const cell of cells) {
      const style = styleOf(cell);
      const { column: left, colspan, rowspan } = cell;
      // hasLine is asked first, so a line of another look refuses the table even where the
      // neighbour has already drawn that edge.
      const add = (side: (typeof sides)[number], place: string) =>
        lines.set(place, hasLine(style, side) || lines.get(place) === true);
      for (let column = left; column < left + colspan; column += 1) {
        add("top", `${top} over ${column}`);
        add("bottom", `${top + rowspan} over ${column}`);
      }
      for (let row = top; row < top + rowspan; row += 1) {
        add("left", `${left} beside ${row}`);
        add("right", `${left + colspan} beside ${row}`);
      }
    }
  });
  const drawn = new Set(lines.values());
  if (drawn.size > 1) refuseTable();
  return drawn.has(true) ? "single-black" : "none";
}

/**
 * The side's own border wins over fo:border, so "none" at the top takes away a line given for all
 * sides. The one line that passes is half a point, solid and black.
 */
function hasLine(style: TableStyle, side: (typeof sides)[number]): boolean {
  const line = style.get(`fo:border-${side}`) ?? style.get("fo:border") ?? "none";
  if (line === "none") return false;
  return /^0?\.5pt solid #000000$/i.test(line) || refuseTable();
}

/** Zero where the style says nothing. */
function marginsOf(style: TableStyle): Record<(typeof sides)[number], number> {
  if (!saysNothing("style:vertical-align", style.get("style:vertical-align") ?? "")) refuseTable();
  const points = (side: string) => Number.parseFloat(style.get(`fo:padding-${side}`) ?? "0");
  return {
    top: points("top"),
    right: points("right"),
    bottom: points("bottom"),
    left: points("left"),
  };
}
