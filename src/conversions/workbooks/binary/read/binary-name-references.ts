// Reads the defined names of a binary workbook from its own records, and the formulas that the
// spreadsheet library gets wrong: it drops the names of other workbooks, quotes around
// worksheets' names, and the place of formulas that were filled down.

import { cellName } from "../../../../formula/cell-address";
import { cellPlace, namePlace, saysPlace } from "../../cells/refusal-place";
import type { ConvertedNameRecord, GridCell, GridWorkbook } from "../../grid-workbook";
import { isBuiltInName } from "../../names/converted-workbook-names";
import {
  refuseBinaryNames,
  UnreadFormula,
  type BinaryBook,
  type StoredFormula,
} from "./binary-book";
import { FormulaReader, notUnderstood } from "./formula-reader";

/** What the library writes where it doesn't find a name. */
const placeholder = /SH33TJSNAME\d/i;

export function binaryNames(book: BinaryBook): ConvertedNameRecord[] {
  return book.names.flatMap(({ name, flags, sheet, comment, tokens }) => {
    if (name === undefined || isBuiltInName(name)) return [];
    const isDeleted = tokens.length === 0;
    return {
      Name: name,
      Ref: isDeleted
        ? "#NAME?"
        : saysPlace(
            () => namePlace(name),
            () => new FormulaReader(book, tokens).read(),
          ),
      Flags: flags,
      ...(sheet !== undefined && { Sheet: sheet }),
      ...(comment !== undefined && { Comment: comment }),
      ...(isDeleted && { Deleted: true }),
    };
  });
}

/** Corrects formulas of the library's workbook in place. */
export function repairFormulas(
  grid: GridWorkbook,
  book: BinaryBook,
  formulas: () => Iterable<StoredFormula>,
): void {
  const texts = grid.sheets.flatMap(({ cells }) =>
    [...cells.values()].flatMap(({ formula }) => formula ?? []),
  );
  const usesNames = book.names.length > 0;
  const usesSameSheet = book.links.some(({ kind }) => kind === "same");
  if (usesNames && (usesSameSheet || texts.some((text) => placeholder.test(text))))
    readStrictly(grid, book, formulas());
  else if (book.format === "XLSB" || grid.lacksFormulas || texts.some(isDoubtful))
    readDoubtful(grid, book, formulas());
}

/** All formulas are read anew, and what isn't known refuses the file. */
function readStrictly(grid: GridWorkbook, book: BinaryBook, formulas: Iterable<StoredFormula>) {
  for (const formula of formulas) {
    const { sheet, row, col, tokens } = formula;
    saysPlace(
      () => cellPlace(book.sheets[sheet] ?? "", cellName(row, col)),
      () => {
        if (formula.hasMore || formula.isShared) refuseBinaryNames();
        const cell = cellOf(grid, book, formula) ?? refuseBinaryNames();
        cell.formula = new FormulaReader(book, tokens, formula, true).read();
      },
    );
  }
}

/** It refers to other worksheets, tables, or something that the library didn't find. */
function isDoubtful(text: string): boolean {
  return /[![]|SH33TJS/.test(text);
}

function readDoubtful(grid: GridWorkbook, book: BinaryBook, formulas: Iterable<StoredFormula>) {
  for (const formula of formulas) {
    const cell = cellOf(grid, book, formula);
    const isWrong = formula.isShared || grid.lacksFormulas;
    if (!cell || !(isWrong || isDoubtful(cell.formula ?? ""))) continue;
    try {
      cell.formula = new FormulaReader(book, formula.tokens, formula).read();
    } catch (error) {
      if (!(error instanceof UnreadFormula)) throw error;
      // The library's text is judged like any other, unless a place in it may be wrong.
      if (!isWrong) continue;
      cell.formula ??= notUnderstood;
      cell.inArray = true;
    }
  }
}

function cellOf(
  grid: GridWorkbook,
  book: BinaryBook,
  { sheet, row, col }: StoredFormula,
): GridCell | undefined {
  const name = book.sheets[sheet];
  return grid.sheets.find((each) => each.name === name)?.cells.get(cellName(row, col));
}
