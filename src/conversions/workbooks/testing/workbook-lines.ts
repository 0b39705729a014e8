// Tells a workbook in short lines, so that a test can say what it expects and a failing
// one shows at once which cell is different.

import { columnLetters } from "../../../core/model/cell-address";
import { cellName } from "../../../formula/cell-address";
import { numberFormatCode } from "../../../workbook/formats/number-format";
import type {
  CellValue,
  WorkbookModel,
  WorksheetCell,
} from "../../../workbook/model/workbook-model";
import type { ConvertedNameRecord, GridCell, GridWorkbook } from "../grid-workbook";

/**
 * `Sheet1!B2 12.5 =A1*2 {0.00}`: value, formula, number format unless it is General. Texts stand in quotes,
 * stored as they are; numbers, Booleans and errors stand bare.
 */
export function workbookLines({ sheets, namedRanges = [], date1904 }: WorkbookModel): string[] {
  return [
    ...(date1904 ? ["dates from 1904"] : []),
    ...sheets.flatMap(({ name, cells, columnWidths = {}, merges = [] }) => [
      ...orNone(
        name,
        Object.entries(cells).map(([address, cell]) => `${name}!${address}${cellText(cell)}`),
      ),
      ...Object.entries(columnWidths).map(([letters, width]) => `${name}!${letters} ${width} wide`),
      ...merges.map((merge) => `${name}!${merge} merged`),
    ]),
    ...namedRanges.map(
      ({ name, scope, sheet, ref, formula, hidden, comment }) =>
        (scope ? `${scope}!` : "") +
        `${name} ${formula ?? `=${sheet}!${ref}`}` +
        (hidden ? " hidden" : "") +
        (comment === undefined ? "" : ` (${comment})`),
    ),
  ];
}

/** The same for the record between files and the model. Formulas have no "=" there. */
export function gridLines({ sheets, names, date1904 }: GridWorkbook): string[] {
  return [
    ...(date1904 ? ["dates from 1904"] : []),
    ...sheets.flatMap(({ name, cells, columnWidths, merges }) => [
      ...orNone(
        name,
        [...cells].map(([address, cell]) => `${name}!${address}${gridCellText(cell)}`),
      ),
      ...[...columnWidths].map(
        ([column, width]) => `${name}!${columnLetters(column + 1)} ${width} wide`,
      ),
      ...merges.map(
        ({ start, end }) =>
          `${name}!${cellName(start.row, start.col)}:${cellName(end.row, end.col)} merged`,
      ),
    ]),
    ...names.map((record) => nameText(record, sheets)),
  ];
}

function orNone(sheet: string, cells: string[]): string[] {
  return cells.length > 0 ? cells : [`${sheet} is empty`];
}

function cellText({ value, type, formula, format }: WorksheetCell): string {
  const code = numberFormatCode(format);
  const isBare = type === "error" || type === "number";
  return (
    valueText(value, isBare) +
    (formula ? ` ${formula}` : "") +
    formatText(code === "General" ? undefined : code)
  );
}

function gridCellText({ value, type, formula, formatCode }: GridCell): string {
  const written = formula === undefined ? "" : ` =${formula}`;
  return valueText(value, type === "error") + written + formatText(formatCode);
}

function valueText(value: CellValue | undefined, isBare: boolean): string {
  if (value === undefined) return "";
  if (typeof value === "boolean") return value ? " TRUE" : " FALSE";
  return typeof value === "string" && !isBare ? ` ${JSON.stringify(value)}` : ` ${value}`;
}

function formatText(code: string | undefined): string {
  return code === undefined ? "" : ` {${code}}`;
}

function nameText(record: ConvertedNameRecord, sheets: readonly { name: string }[]): string {
  const { Name, Ref, Sheet, Flags, Hidden, Comment, Deleted } = record;
  return (
    (Sheet === undefined ? "" : `${sheets[Sheet]?.name}!`) +
    `${Name} =${Ref}` +
    (Flags ? ` 0x${Flags.toString(16)}` : "") +
    (Hidden ? " hidden" : "") +
    (Deleted ? " deleted" : "") +
    (Comment === undefined ? "" : ` (${Comment})`)
  );
}
