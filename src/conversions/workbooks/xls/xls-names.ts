// The records in an XLS workbook's globals that formulas rely on: defined names, and the
// worksheets and functions that references may go to.

import { isWellFormed } from "../../../core/model/text/unicode";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { namePlace, saysPlace } from "../cells/refusal-place";
import type { ConvertedNameRecord } from "../grid-workbook";
import type { XlsFormulaCompiler } from "./xls-formula-tokens";
import { xlsRecord, xlsRecordIds as ids, xlsU16 } from "./xls-records";

const longestName = 255;
const emptyFormula = Buffer.alloc(2);
const unknownName = Buffer.of(2, 0, 0x1c, 0x1d); // #NAME?
const hidden = 0x0001;
const futureFunction = 0x000b; // hidden, and no macro of this workbook

/** In the model's order, by which formulas number them. */
export function definedNames(
  { namedRanges = [] }: WorkbookModel,
  names: readonly ConvertedNameRecord[],
  compiler: XlsFormulaCompiler,
): Buffer[] {
  return names.flatMap(({ Name, Ref, Sheet, Deleted, Hidden, Comment }, index) => {
    const { sheet } = namedRanges[index]!;
    const formula = Deleted
      ? emptyFormula
      : saysPlace(
          () => namePlace(Name),
          () => compiler.compile(String(Ref), { sheet, nameDefinition: true }),
        );
    const scope = Sheet === undefined ? 0 : Sheet + 1;
    const record = nameRecord(Name, formula, { scope, flags: Hidden ? hidden : 0 });
    return Comment === undefined ? record : [record, commentRecord(Name, Comment)];
  });
}

export function futureFunctions({ futureNames }: XlsFormulaCompiler): Buffer[] {
  return futureNames.map((name) => nameRecord(name, unknownName, { flags: futureFunction }));
}

/** `formula` is compiled, `scope` a worksheet counted from 1, or 0 for the workbook. */
export function nameRecord(
  name: string,
  formula: Uint8Array,
  { scope = 0, flags = 0 }: { scope?: number; flags?: number } = {},
): Buffer {
  const isValid = name !== "" && name.length <= longestName && isWellFormed(name);
  if (!isValid || formula.length < 2) throw new Error("Invalid XLS defined name.");
  return xlsRecord(
    ids.name,
    Buffer.concat([
      xlsU16(flags),
      Buffer.of(0, name.length), // no keyboard shortcut
      formula.subarray(0, 2),
      xlsU16(0),
      xlsU16(scope),
      Buffer.of(0, 0, 0, 0, 1), // no texts for menus and help; characters of two bytes
      Buffer.from(name, "utf16le"),
      formula.subarray(2),
    ]),
  );
}

function commentRecord(name: string, comment: string): Buffer {
  return xlsRecord(
    ids.nameComment,
    Buffer.concat([
      xlsU16(ids.nameComment),
      Buffer.alloc(10),
      xlsU16(name.length),
      xlsU16(comment.length),
      Buffer.of(1),
      Buffer.from(name, "utf16le"),
      Buffer.of(1),
      Buffer.from(comment, "utf16le"),
    ]),
  );
}

const sameSheetBook = Buffer.of(0, 0, 1, 0, 0, 0);
const addinBook = Buffer.of(1, 0, 1, 0x3a);
const noSheet = 0xfffe;

/** Where references may go. The compiler numbers these entries by their place in the table. */
export function referenceTables(
  { sheets }: WorkbookModel,
  { sameSheetUsed, qualifiedNamesUsed, addinNames }: XlsFormulaCompiler,
): Buffer[] {
  const hasAddins = addinNames.length > 0;
  const records = [xlsRecord(ids.book, Buffer.concat([xlsU16(sheets.length), xlsU16(0x0401)]))];
  const entries = sheets.map((_, index) => [0, index, index]);
  if (sameSheetUsed || qualifiedNamesUsed || hasAddins) {
    records.push(xlsRecord(ids.book, sameSheetBook));
    entries.push([1, noSheet, noSheet], [0, noSheet, noSheet]);
  }
  if (hasAddins) {
    records.push(xlsRecord(ids.book, addinBook), ...addinNames.map(addinFunction));
    entries.push([2, noSheet, noSheet]);
  }
  const table = [entries.length, ...entries.flat()].map(xlsU16);
  return [...records, xlsRecord(ids.sheetTable, Buffer.concat(table))];
}

function addinFunction(name: string): Buffer {
  const deletedReference = Buffer.of(2, 0, 0x1c, 0x17); // #REF!
  return xlsRecord(
    ids.outsideName,
    Buffer.concat([
      Buffer.alloc(6),
      Buffer.of(name.length, 0),
      Buffer.from(name, "latin1"),
      deletedReference,
    ]),
  );
}
