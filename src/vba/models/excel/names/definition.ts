// What a name refers to, as macros write it and as they see it. It is stored as seen from
// cell A1, with a worksheet before every reference.

import { gridColumns, gridRows } from "../../../../core/model/cell-address";
import { quotedEnd, quotedSheet, sheetQualifier } from "../../../../formula/formula-scanner";
import { pointText } from "../../../../formula/formula-text";
import {
  gridCellPoint,
  identifierWhole,
  reservedWorkbookName,
  sheetIdentifierSource,
} from "../../../../formula/identifiers";
import { namedFormula } from "../../../../functions/named-formula";
import {
  namedCellReference,
  namedCellReferences,
  replaceReferences,
  translateNamedFormula,
} from "../../../../formula/names/named-references";
import type { CellPoint } from "../../../../formula/types";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import type { WorkbookName } from "../../../../workbook/model/workbook-name";
import { findNamedRange } from "../../../../workbook/names/find-name";
import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { absoluteAddress, lockedPoint } from "../cells";
import { isExcelObject } from "../excel-object";
import { nameText } from "./name-text";

const plainSheet = new RegExp(`^${sheetIdentifierSource}$`, "u");

/** The worksheet before a reference, in quotes only where it needs them. */
export function nameSheetQualifier(sheet: string): string {
  return plainSheet.test(sheet) ? `${sheet}!` : quotedSheet(sheet);
}

// --- Written --------------------------------------------------------------------

type Definition = {
  value: VbaValue;
  sheet: string; // of references that name none
  isR1c1: boolean;
  origin: string; // the cell from which relative A1 references are meant
};

/** The definition as it is stored. */
export function canonicalNameFormula(
  model: WorkbookModel,
  { value, sheet, isR1c1, origin }: Definition,
): string {
  const text = definitionText(model, value);
  if (!text.startsWith("="))
    throw vbaFailure("Use a formula beginning with = and an existing worksheet.");
  const formula = namedFormula(qualified(isR1c1 ? canonicalR1c1(text) : text, sheet), {
    allowRelative: true,
    qualifyName(name) {
      const local = findNamedRange(model, sheet, name);
      return local?.scope ? nameSheetQualifier(local.scope) + local.name : undefined;
    },
  });
  const isWritten = typeof value === "string";
  return isWritten && !isR1c1 ? translateNamedFormula(formula, origin, { store: true }) : formula;
}

function definitionText({ sheets }: WorkbookModel, value: VbaValue): string {
  if (typeof value === "number") return `=${nameText(value)}`;
  if (typeof value === "boolean") return value ? "=TRUE" : "=FALSE";
  if (!isExcelObject(value, "range")) return nameText(value);
  const sheet = sheets[value.sheet];
  if (!sheet) throw new VbaError(1004);
  return `=${nameSheetQualifier(sheet.name)}${absoluteAddress(value)}`;
}

const wordCharacter = /[\p{L}\p{N}_.$!\\]/u;

/** Copies a formula but for what `replace` finds outside of quotes, where a word may begin. */
function rewritten(
  text: string,
  replace: (at: number) => { length: number; text: string } | undefined,
): string {
  let output = "";
  for (let at = 0; at < text.length;) {
    const found = at > 0 && wordCharacter.test(text[at - 1]!) ? undefined : replace(at);
    if (found) {
      output += found.text;
      at += found.length;
      continue;
    }
    const isQuote = text[at] === '"' || text[at] === "'";
    const end = isQuote ? quotedEnd(text, at) : at + 1;
    if (end === undefined) throw vbaFailure("Unclosed name formula text.");
    output += text.slice(at, end);
    at = end;
  }
  return output;
}

const point = String.raw`\$?[A-Za-z]{1,3}\$?[0-9]{1,7}`;
const notWithin = String.raw`(?![\p{L}\p{N}_.(!\\])`;
const a1Reference = new RegExp(`(${point})(?::(${point}))?${notWithin}`, "uy");

/** Gives every reference a worksheet, in one spelling. */
function qualified(formula: string, sheet: string): string {
  return rewritten(formula, (at) => {
    const named = namedCellReference(formula, at);
    if (named?.worksheetRelative)
      throw vbaFailure("This API does not accept worksheet-relative ! references.");
    if (named) {
      const { sheet: own } = sheetQualifier(named.qualifier, 0)!;
      const points = named.last ? [named.first, named.last] : [named.first];
      const text = nameSheetQualifier(own) + points.map(pointText).join(":");
      return { length: named.length, text };
    }
    a1Reference.lastIndex = at;
    const [written, first, last] = a1Reference.exec(formula) ?? [];
    const start = written && gridCellPoint(first!);
    if (!start) return undefined;
    const end = last && gridCellPoint(last);
    if (last && !end) throw vbaFailure("Name reference is outside worksheet limits.");
    const text = pointText(start) + (end ? `:${pointText(end)}` : "");
    return { length: written.length, text: nameSheetQualifier(sheet) + text };
  });
}

const part = String.raw`(\[-?[0-9]+\]|[0-9]*)`;
const r1c1Reference = new RegExp(`R${part}C${part}(?::R${part}C${part})?${notWithin}`, "iuy");

/** R1C1 notation as A1 notation, relative references seen from A1. */
function canonicalR1c1(formula: string): string {
  return rewritten(formula, (at) => {
    const qualifier = sheetQualifier(formula, at);
    const start = qualifier?.sheet ? qualifier.end : at;
    r1c1Reference.lastIndex = start;
    const [written, row, column, lastRow, lastColumn] = r1c1Reference.exec(formula) ?? [];
    if (!written) return undefined;
    const end = start + written.length;
    if (identifierWhole.test(written) && !reservedWorkbookName(written))
      return { length: end - at, text: formula.slice(at, end) }; // a name, such as R0C1
    const first = pointFromA1(row!, column!);
    const last = lastRow === undefined ? "" : `:${pointFromA1(lastRow, lastColumn!)}`;
    return { length: end - at, text: formula.slice(at, start) + first + last };
  });
}

function pointFromA1(row: string, column: string): string {
  const [down, right] = [coordinate(row, gridRows), coordinate(column, gridColumns)];
  return pointText({
    row: down.place,
    col: right.place,
    lockRow: down.isLocked,
    lockColumn: right.isLocked,
  });
}

/** `5` is the fifth, `[-1]` the one before, which is the last seen from A1. */
function coordinate(text: string, size: number): { place: number; isLocked: boolean } {
  if (text.startsWith("[")) {
    const offset = Number(text.slice(1, -1));
    if (offset < -size || offset >= size)
      throw vbaFailure("Name reference offset is outside worksheet limits.");
    return { place: (offset + size) % size, isLocked: false };
  }
  if (text === "") return { place: 0, isLocked: false };
  const place = Number(text) - 1;
  if (place < 0 || place >= size) throw vbaFailure("Name reference is outside worksheet limits.");
  return { place, isLocked: true };
}

// --- Shown ----------------------------------------------------------------------

/** The definition as it is stored, also of a name that is kept as a range. */
function nameDefinitionFormula({ formula, ref, sheet }: WorkbookName): string {
  if (formula !== undefined) return formula;
  if (ref === undefined || ref === "#REF!") return "=#REF!";
  const corners = ref.split(":").map((corner) => {
    const cell = gridCellPoint(corner);
    if (!cell) throw vbaFailure("Invalid name range.");
    return pointText(lockedPoint(cell));
  });
  return `=${nameSheetQualifier(sheet)}${corners.join(":")}`;
}

/** In A1 notation, as the active cell sees it. */
export function displayedNameFormula(name: WorkbookName, activeCell: string): string {
  return translateNamedFormula(nameDefinitionFormula(name), activeCell);
}

/** In R1C1 notation, which looks the same from every cell. */
export function r1c1NameFormula(name: WorkbookName): string {
  const formula = nameDefinitionFormula(name);
  const references = namedCellReferences(formula);
  return replaceReferences(
    formula,
    references,
    ({ qualifier, first, last, lastWorksheetRelative }) => {
      const colon = lastWorksheetRelative ? ":!" : ":";
      return qualifier + r1c1Point(first) + (last ? colon + r1c1Point(last) : "");
    },
  );
}

const r1c1Point = ({ row, col, lockRow, lockColumn }: CellPoint) =>
  `R${r1c1Part(row, lockRow, gridRows)}C${r1c1Part(col, lockColumn, gridColumns)}`;

function r1c1Part(place: number, isLocked: boolean, size: number): string {
  if (isLocked) return String(place + 1);
  const offset = place < size / 2 ? place : place - size;
  return offset === 0 ? "" : `[${offset}]`;
}
