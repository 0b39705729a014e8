// Makes a table of RTF rows. Each row only knows where its own cells end, so the columns
// are what lies between the edges of all of them.

import type {
  CellMargins,
  CellNode,
  ParagraphNode,
  TableNode,
  TableRowNode,
} from "../../../../documents/model/rich-document";
import { sides } from "../../../../documents/tables/cell-margins";
import { documentTableGridLayout, mostColumns } from "../../../../documents/tables/grid-layout";
import { sameValue } from "../../../../core/model/same-value";
import type { CellDefinition, Padding, Row } from "./table-rows";

const twips = 3; // the only unit in which padding is given

type Cell = {
  left: number; // twips
  edge: number; // its right, after merging
  horizontal?: CellDefinition["horizontal"];
  vertical?: CellDefinition["vertical"];
  border: "none" | "single";
  margins: CellMargins;
  content: ParagraphNode[];
};

/** Tells how many places the grid has before it is built. */
export function tableOfRows(rows: readonly Row[], count: (slots: number) => void): TableNode {
  const width = rows[0]!.definitions.at(-1)!.edge;
  if (rows.some(({ definitions }) => definitions.at(-1)!.edge !== width))
    throw new Error("RTF rows must have the same outer boundary.");
  const edges = new Set(rows.flatMap(({ definitions }) => definitions.map(({ edge }) => edge)));
  if (edges.size > mostColumns) throw new Error("RTF table column grid exceeds its limit.");
  count(edges.size * rows.length);

  const boundaries = [0, ...edges].sort((a, b) => a - b);
  const merged = rows.map(mergedCells);
  const border = merged[0]![0]!.border;
  if (merged.some((cells) => cells.some((cell) => cell.border !== border)))
    throw new Error("Mixed RTF cell borders are outside this conversion.");
  const table: TableNode = {
    type: "table",
    attrs: {
      wordTableGrid: boundaries.slice(1).map((edge, i) => edge - boundaries[i]!),
      wordTableWidth: { kind: "points", value: width / 20 },
      wordTableAutoFit: false,
      wordTableBorderMode: border === "single" ? "single-black" : "none",
    },
    content: tableRows(rows, merged, boundaries),
  };
  documentTableGridLayout(table);
  return table;
}

/** The cells of one row, those that were merged side by side as one. */
function mergedCells(row: Row): Cell[] {
  const cells: Cell[] = [];
  for (const [i, definition] of row.definitions.entries()) {
    const { edge, horizontal, vertical, border = "none" } = definition;
    const left = row.definitions[i - 1]?.edge ?? 0;
    const content = row.cells[i]!;
    const margins = cellMargins(row, definition);
    if (horizontal !== "continue") {
      cells.push({ left, edge, horizontal, vertical, border, margins, content });
      continue;
    }
    const start = cells.at(-1);
    const isMergeable =
      start?.horizontal === "start" && start.vertical === vertical && !hasContent(content);
    if (!isMergeable || !sameValue(start.margins, margins))
      throw new Error("Unsupported or malformed RTF horizontal merge.");
    start.edge = edge;
  }
  return cells;
}

function tableRows(
  rows: readonly Row[],
  merged: readonly Cell[][],
  boundaries: readonly number[],
): TableRowNode[] {
  /** Cells that the next row may continue, by their edges. */
  let open = new Map<string, CellNode>();
  return merged.map((cells, i) => {
    const stillOpen: typeof open = new Map();
    const content = cells.flatMap((cell): CellNode[] => {
      const place = `${cell.left} ${cell.edge}`;
      if (cell.vertical === "continue") {
        const above = open.get(place);
        const isContinuable = above && !hasContent(cell.content);
        if (!isContinuable || !sameValue(above.attrs!.wordCellMargins, cell.margins))
          throw new Error("Unsupported or orphan RTF vertical continuation.");
        above.attrs!.rowspan! += 1;
        stillOpen.set(place, above);
        return [];
      }
      const node: CellNode = {
        type: rows[i]!.header ? "tableHeader" : "tableCell",
        attrs: {
          colspan: boundaries.indexOf(cell.edge) - boundaries.indexOf(cell.left),
          rowspan: 1,
          wordCellMargins: cell.margins,
        },
        content: cell.content,
      };
      if (cell.vertical === "start") stillOpen.set(place, node);
      return [node];
    });
    open = stillOpen;
    return content.length > 0 ? { type: "tableRow", content } : { type: "tableRow" };
  });
}

function hasContent(paragraphs: readonly ParagraphNode[]): boolean {
  return paragraphs.some(({ content = [] }) => content.length > 0);
}

/** The row's gap, where neither the row nor the cell says otherwise; in points. */
function cellMargins(row: Row, cell: CellDefinition): CellMargins {
  const margins = { top: 0, right: row.gap / 20, bottom: 0, left: row.gap / 20 };
  for (const { padding, paddingUnits } of [row, cell])
    for (const side of sides) {
      if (paddingUnits[side] !== twips) continue;
      if (padding[side] === undefined) throw new Error("RTF cell padding units lack a value.");
      margins[side] = padding[side] / 20;
    }
  // Programs disagree about which of the two words means which side.
  if (givenPadding(cell, "left") !== givenPadding(cell, "top"))
    throw new Error(
      "Asymmetric RTF left/top cell padding needs a DOCX or ODT conversion in the source application. The original is unchanged.",
    );
  return margins;
}

function givenPadding({ padding, paddingUnits }: Padding, side: "left" | "top"): number {
  return paddingUnits[side] === twips ? padding[side]! : 0;
}
