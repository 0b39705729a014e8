// Gathers the rows of RTF tables. A row first tells where its cells end and how they look,
// then gives their contents, and may tell the same again behind them.

import { sameValue } from "../../../../core/model/same-value";
import type { ParagraphNode, TableNode } from "../../../../documents/model/rich-document";
import { mostColumns } from "../../../../documents/tables/grid-layout";
import { widestTable } from "../../../../documents/tables/table-format";
import { tableOfRows } from "./table-grid";

const mostCells = 5_000; // in all tables
const mostRows = 5_000; // in one table
const mostSlots = 20_000; // places in the grids of all tables
const largestPadding = 14_400; // twips

const sideNames = { t: "top", r: "right", b: "bottom", l: "left" } as const;
type Side = (typeof sideNames)[keyof typeof sideNames];

export type Padding = {
  padding: Partial<Record<Side, number>>; // twips
  paddingUnits: Partial<Record<Side, number>>; // 3 where the padding counts, else 0
};

type CellLook = Padding & {
  horizontal?: "start" | "continue"; // of cells that are merged into one
  vertical?: "start" | "continue";
  border?: "none" | "single";
};

export type CellDefinition = CellLook & { edge: number }; // twips from the table's left

type RowLook = Padding & { definitions: CellDefinition[]; gap: number };

export type Row = RowLook & {
  cells: ParagraphNode[][];
  header: boolean;
  first?: RowLook; // once the row tells its look again
};

const plainRow = (): RowLook => ({ definitions: [], gap: 0, padding: {}, paddingUnits: {} });
const plainCell = (): CellLook => ({ padding: {}, paddingUnits: {} });

const paddingWord = /^(trpadd|clpad)(f?)([trbl])$/;

/** Words that need a row; each changes the row or the next cell. */
const lookWords = new Map<string, (parameter: number, row: Row, cell: CellLook) => void>([
  ["clmgf", (_parameter, _row, cell) => (cell.horizontal = "start")],
  ["clmrg", (_parameter, _row, cell) => (cell.horizontal = "continue")],
  ["clvmgf", (_parameter, _row, cell) => (cell.vertical = "start")],
  ["clvmrg", (_parameter, _row, cell) => (cell.vertical = "continue")],
  ["trhdr", (parameter, row) => (row.header = parameter !== 0)],
  [
    "trleft",
    (parameter) => {
      if (parameter !== 0) throw new Error("Offset RTF rows are not implemented yet.");
    },
  ],
  [
    "trgaph",
    (parameter, row) => {
      if (!isPadding(parameter)) throw new Error("RTF cell padding exceeds its limit.");
      row.gap = parameter;
    },
  ],
]);

export class RtfTables {
  #row?: Row;
  #nextCell = plainCell();
  #paragraphs: ParagraphNode[] = []; // of the current cell
  #rows: Row[] = []; // of the current table
  #cells = 0;
  #slots = 0;

  get isInRow(): boolean {
    return this.#row !== undefined;
  }

  /** Whether rows wait for others, or for the end of their table. */
  get hasRows(): boolean {
    return this.#rows.length > 0;
  }

  get isCellEmpty(): boolean {
    return this.#paragraphs.length === 0;
  }

  addParagraph(paragraph: ParagraphNode): void {
    this.#paragraphs.push(paragraph);
  }

  startRow(): void {
    const row = this.#row;
    this.#nextCell = plainCell();
    if (!row) {
      this.#row = { ...plainRow(), cells: [], header: false };
      return;
    }
    if (row.cells.length === 0) throw new Error("Repeated RTF row definition before its content.");
    const { definitions, gap, padding, paddingUnits } = row;
    row.first ??= { definitions, gap, padding, paddingUnits };
    Object.assign(row, plainRow());
  }

  /** Whether the word is about the look of a row or cell. */
  look(word: string, parameter: number): boolean {
    if (word === "brdrs" || word === "brdrnil") {
      this.#nextCell.border = word === "brdrs" ? "single" : "none";
      return true;
    }
    const change = lookWords.get(word);
    const padding = paddingWord.exec(word);
    if (!change && !padding && word !== "cellx") return false;
    const row = this.#row;
    if (!row) throw new Error("RTF table properties lack a row definition.");
    if (change) change(parameter, row, this.#nextCell);
    else if (padding) setPadding(padding, parameter, row, this.#nextCell);
    else {
      const lastEdge = row.definitions.at(-1)?.edge ?? 0;
      if (parameter <= lastEdge || parameter > widestTable)
        throw new Error("RTF cell boundaries must increase within a bounded row.");
      row.definitions.push({ ...this.#nextCell, edge: parameter });
      this.#nextCell = plainCell();
    }
    return true;
  }

  /** Fails where no cell can end. Its last paragraph may still be missing. */
  checkCellEnd(): void {
    if (!this.#row || this.#row.first)
      throw new Error("RTF cell content lacks a valid row definition.");
  }

  endCell(): void {
    this.#cells += 1;
    if (this.#cells > mostCells) throw new Error("RTF tables exceed 5,000 cells.");
    this.#row!.cells.push(this.#paragraphs);
    this.#paragraphs = [];
  }

  endRow(hasOpenParagraph: boolean): void {
    const row = this.#row;
    const count = row?.definitions.length ?? 0;
    const isComplete = !hasOpenParagraph && this.isCellEmpty && row?.cells.length === count;
    if (!row || !isComplete || count === 0 || count > mostColumns)
      throw new Error("RTF row cell count or terminator differs.");
    if (row.first) checkRepeated(row, row.first);
    this.#rows.push(row);
    if (this.#rows.length > mostRows) throw new Error("RTF table has too many rows.");
    this.#row = undefined;
  }

  /** The table of all rows since the last one, if there are any. */
  takeTable(): TableNode | undefined {
    if (!this.hasRows) return undefined;
    const table = tableOfRows(this.#rows, (slots) => {
      this.#slots += slots;
      if (this.#slots > mostSlots) throw new Error("RTF table grid exceeds 20,000 slots.");
    });
    this.#rows = [];
    return table;
  }
}

function isPadding(value: number): boolean {
  return value >= 0 && value <= largestPadding;
}

function setPadding(
  [, scope, unit, side]: RegExpExecArray,
  parameter: number,
  row: Row,
  cell: CellLook,
): void {
  const isValid = unit ? parameter === 0 || parameter === 3 : isPadding(parameter);
  if (!isValid) throw new Error("Unsupported RTF cell padding.");
  const target = scope === "clpad" ? cell : row;
  target[unit ? "paddingUnits" : "padding"][sideNames[side as keyof typeof sideNames]] = parameter;
}

function checkRepeated(row: RowLook, first: RowLook): void {
  if (!sameValue(row.definitions, first.definitions))
    throw new Error("Repeated RTF row definitions differ.");
  const around = ({ gap, padding, paddingUnits }: RowLook) => ({ gap, padding, paddingUnits });
  if (!sameValue(around(row), around(first)))
    throw new Error("Repeated RTF row padding definitions differ.");
}
