// SYLK: one record a line, its fields set apart by semicolons. It holds values, number formats
// and formulas in R1C1 notation; what we write has values and formats.

import { gridColumns } from "../../../core/model/cell-address";
import { cellName } from "../../../formula/cell-address";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { addCell, emptySheet } from "../cells/add-cell";
import { usedRange } from "../cells/used-range";
import type { GridCell, GridSheet, GridValue, GridWorkbook } from "../grid-workbook";
import { formulaFromR1c1 } from "../r1c1-formula";
import { decodeSylkText, encodeSylkText } from "./sylk-text";
import { decodeTableText, failIncomplete } from "./table-text";

// --- Reading ------------------------------------------------------------------

/** What the records have said so far. Rows and columns count from 0. */
type Reading = {
  book: GridWorkbook;
  sheet: GridSheet;
  row: number;
  column: number;
  codes: string[]; // number formats in the order of their records
  cellCodes: Map<string, string>;
  rowCodes: Map<number, string>;
  columnCodes: Map<number, string>;
  formulas: Map<string, string>; // in R1C1, for the cells that share them
  widths: Float64Array; // of all columns, 0 where none is given
  doublesQuotes: boolean;
  usesAddresses: boolean; // LibreOffice writes formulas as in its own files
};

const longestRecord = 400_000; // characters; a cell has up to 100,000

export function readSylk(bytes: Uint8Array): GridWorkbook {
  const sheet = emptySheet("Sheet1");
  const reading: Reading = {
    book: { sheets: [sheet], date1904: false, names: [] },
    sheet,
    row: 0,
    column: 0,
    codes: [],
    cellCodes: new Map(),
    rowCodes: new Map(),
    columnCodes: new Map(),
    formulas: new Map(),
    widths: new Float64Array(gridColumns),
    doublesQuotes: false,
    usesAddresses: false,
  };
  for (const line of decodeTableText(bytes).split(/[\r\n]+/)) {
    if (line.length > longestRecord) failIncomplete("SYLK");
    const [type, ...fields] = fieldsOf(line);
    if (type === "E") {
      reading.widths.forEach((width, column) => {
        if (width > 0) sheet.columnWidths.set(column, width);
      });
      return reading.book;
    }
    records[type!]?.(reading, fields);
  }
  return failIncomplete("SYLK");
}

/** A doubled semicolon stands for one that belongs to the field. */
function fieldsOf(line: string): string[] {
  return decodeSylkText(line.trim())
    .replaceAll(";;", "\0")
    .split(";")
    .map((field) => field.replaceAll("\0", ";"));
}

const records: Record<string, (reading: Reading, fields: string[]) => void> = {
  ID(reading, fields) {
    reading.doublesQuotes = fields.includes("PSCALC3");
    reading.usesAddresses = fields.some((field) => field.startsWith("PCALCOOO"));
  },
  O({ book }, fields) {
    book.date1904 = fields.some((field) => /^V[1-4]$/.test(field));
  },
  P({ codes }, [field = ""]) {
    if (field.startsWith("P")) codes.push(field.slice(1));
  },
  NN({ book, sheet }, fields) {
    const { N: name, E: expression } = lettered(fields);
    if (!name || !expression) return;
    const reference = formulaFromR1c1(`=${expression}`, 0, 0).slice(1);
    const isPlain = /^\$?[A-Z]+\$?\d+(?::\$?[A-Z]+\$?\d+)?$/.test(reference);
    book.names.push({ Name: name, Ref: isPlain ? `${sheet.name}!${reference}` : reference });
  },
  F: readFormat,
  C: readCell,
};

/** Each field begins with the letter that says what it is. */
function lettered(fields: readonly string[]): Partial<Record<string, string>> {
  return Object.fromEntries(fields.map((field) => [field.slice(0, 1), field.slice(1)]));
}

function readFormat(reading: Reading, fields: string[]): void {
  const { X, Y, P, R, C, W } = lettered(fields);
  if (Y) reading.row = Number(Y) - 1;
  if (X) reading.column = Number(X) - 1;
  if (W) {
    const [first = 0, last = 0, width = 0] = W.split(" ").map(Number);
    reading.widths.fill(width, Math.max(first - 1, 0), Math.max(last, 0));
  }
  const code = P && reading.codes[Number(P)];
  if (!code) return;
  if (R) reading.rowCodes.set(Number(R) - 1, code);
  else if (C) reading.columnCodes.set(Number(C) - 1, code);
  else if (X || Y) reading.cellCodes.set(cellName(reading.row, reading.column), code);
}

function readCell(reading: Reading, fields: string[]): void {
  const { sheet, formulas } = reading;
  const { X, Y, K, E, M, S, R, C } = lettered(fields);
  if (Y) [reading.row, reading.column] = [Number(Y) - 1, 0];
  if (X) reading.column = Number(X) - 1;
  const { row, column } = reading;
  if (!Number.isInteger(row) || !Number.isInteger(column) || row < 0 || column < 0)
    failIncomplete("SYLK");
  const address = cellName(row, column);
  const shared = S === undefined ? undefined : formulas.get(cellName(Number(R) - 1, Number(C) - 1));
  const formula = E ?? M ?? shared;
  if (K === undefined && !formula) return;

  const truth = /^(TRUE|FALSE)\(\)$/.exec(formula ?? "")?.[1];
  const value = truth ?? K;
  const cell: GridCell =
    value === undefined ? { type: "blank" } : cellValue(value, reading.doublesQuotes);
  if (formula && !truth) {
    formulas.set(address, formula);
    if (reading.usesAddresses) {
      cell.formula = formula.replace(/"[^"]*"|;/g, (part) => (part === ";" ? "," : part));
      if (otherSheet.test(formula)) cell.inArray = true; // written otherwise there: the value stays
    } else cell.formula = formulaFromR1c1(`=${formula}`, row, column).slice(1);
    if (M !== undefined) cell.inArray = true;
  }
  const code =
    reading.cellCodes.get(address) ?? reading.rowCodes.get(row) ?? reading.columnCodes.get(column);
  if (code) cell.formatCode = code;
  addCell(sheet, row, column, cell);
}

const otherSheet = /[\p{L}\p{N}_']\.\$?[A-Z]{1,3}\$?\d/iu;

function cellValue(text: string, doublesQuotes: boolean): GridValue {
  if (text.startsWith('"')) {
    const value = text.slice(1, text.endsWith('"') ? -1 : undefined);
    return { type: "text", value: doublesQuotes ? value.replaceAll('""', '"') : value };
  }
  if (text === "TRUE" || text === "FALSE") return { type: "boolean", value: text === "TRUE" };
  if (isWorksheetError(text)) return { type: "error", value: text };
  const number = text === "" ? NaN : Number(text);
  return Number.isFinite(number)
    ? { type: "number", value: number }
    : { type: "text", value: text };
}

// --- Writing ------------------------------------------------------------------

/** In UTF-8, with quotation marks inside texts as they are: so other programs read them. */
export function writeSylk(sheet: GridSheet): Uint8Array {
  const { end } = usedRange(sheet.cells.keys());
  const codes = new Map([["General", 0]]);
  const cells: string[] = [];
  for (let row = 0; row <= end.row; row++)
    for (let column = 0; column <= end.col; column++) {
      const cell = sheet.cells.get(cellName(row, column));
      if (!cell || cell.type === "blank") continue;
      const place = `;Y${row + 1};X${column + 1}`;
      const { formatCode: code } = cell;
      if (code && code !== "General") {
        if (!codes.has(code)) codes.set(code, codes.size);
        cells.push(`F;P${codes.get(code)}${place}`);
      }
      cells.push(`C${place};K${storedValue(cell)}`);
    }
  const lines = [
    "ID;PTAMWICK;N;E",
    ...[...codes.keys()].map((code) => `P;P${encodeSylkText(code)}`),
    `B;Y${end.row + 1};X${end.col + 1}`,
    "O;L;D;V0",
    ...cells,
    "E",
  ];
  return Buffer.from(`${lines.join("\r\n")}\r\n`);
}

function storedValue({ type, value }: GridCell): string {
  switch (type) {
    case "text":
      return `"${encodeSylkText(value)}"`;
    case "boolean": // LibreOffice takes a bare TRUE for 0
      return value ? "1;ETRUE()" : "0;EFALSE()";
    default:
      return String(value);
  }
}
