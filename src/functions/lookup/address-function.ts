// ADDRESS: the text of a cell's address, in the A1 or the R1C1 style.

import { gridColumns, gridRows } from "../../core/model/cell-address";
import { getColName } from "../../formula/cell-address";
import { quotedSheet } from "../../formula/formula-scanner";
import { gridCellPoint } from "../../formula/identifiers";
import { isGiven } from "../../formula/types";
import type { Argument, FormulaValue, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { worksheetText } from "../../formula/values/worksheet-values";
import { logical } from "../arguments/logical";
import {
  operandValue,
  worksheetNumberArgument,
  worksheetScalarOperand,
} from "../arguments/operands";
import { singleFunction } from "../function-family";

/** A row or a column, counted from 1. A relative one of the R1C1 style is a distance. */
type Coordinate = { number: number; isAbsolute: boolean; last: number };

export const worksheetAddressFunction = singleFunction("ADDRESS", [2, 5], (engine, args) => {
  const number = (argument: Argument) => worksheetNumberArgument(engine, argument);
  const [rowArgument, columnArgument, modeArgument, styleArgument, sheetArgument] = args;

  const rowNumber = Math.floor(number(rowArgument!));
  const columnNumber = Math.floor(number(columnArgument!));
  const mode = isGiven(modeArgument) ? Math.trunc(number(modeArgument)) : 1;
  const isA1 = isGiven(styleArgument)
    ? logical(worksheetScalarOperand(engine, styleArgument))
    : true;
  const prefix = isGiven(sheetArgument) ? sheetPrefix(sheetLabel(engine, sheetArgument)) : "";

  if (mode < 1 || mode > 4) failWith("#VALUE!");
  const row = { number: rowNumber, isAbsolute: mode <= 2, last: gridRows };
  const column = { number: columnNumber, isAbsolute: mode % 2 === 1, last: gridColumns };
  const address = isA1 ? a1Address(row, column) : `R${r1c1Part(row)}C${r1c1Part(column)}`;
  const value = worksheetText(prefix + address);
  engine.calculationBudget.charge(value.length, "text");
  return value;
});

function a1Address(row: Coordinate, column: Coordinate): string {
  const mark = ({ isAbsolute }: Coordinate) => (isAbsolute ? "$" : "");
  const letters = getColName(onGrid(column) - 1);
  return mark(column) + letters + mark(row) + onGrid(row);
}

function r1c1Part(coordinate: Coordinate): string {
  const { number, isAbsolute, last } = coordinate;
  if (isAbsolute) return String(onGrid(coordinate));
  if (Math.abs(number) >= last) failWith("#VALUE!");
  return number === 0 ? "" : `[${number}]`;
}

function onGrid({ number, last }: Coordinate): number {
  return number >= 1 && number <= last ? number : failWith("#VALUE!");
}

function sheetLabel(engine: FunctionEngine, argument: Argument): FormulaValue {
  const item = worksheetScalarOperand(engine, argument);
  return item.blank ? "" : operandValue(item);
}

const bookPart = /^\[[^\s[\]]+\]/;
const plainName = /^[a-z_\\\u0080-\uffff][\w.\\?\u0080-\uffff]*$/i;

/** A sheet's name, perhaps behind a book's, as it stands before an address. */
export function sheetPrefix(value: FormulaValue): string {
  const label = worksheetText(value);
  if (label === "") return "!";
  const book = bookPart.exec(label)?.[0] ?? "";
  const sheet = label.slice(book.length);
  const isPlain = book
    ? sheet === "" || plainName.test(sheet)
    : plainName.test(sheet) && !readsAsReference(sheet);
  return isPlain && !/\s/.test(label) ? `${label}!` : quotedSheet(label);
}

function readsAsReference(name: string): boolean {
  if (/^(?:true|false|[rc])$/i.test(name) || gridCellPoint(name)) return true;
  const [, row, column] = /^r(\d*)c(\d*)$/i.exec(name) ?? [];
  if (row === undefined || /^r0+c0+$/i.test(name)) return false;
  return Number(row) <= gridRows && Number(column) <= gridColumns;
}
