// Defined names between the model and the record that all formats share. Names that the model
// can't hold as they are refuse the import: formulas would quietly mean something else.

import { quotedSheet, sheetQualifier } from "../../../formula/formula-scanner";
import { isSameName } from "../../../formula/identifiers";
import { namedFormula } from "../../../functions/named-formula";
import { formulaFromFile } from "../../../workbook/files/import/formula-from-file";
import { namedRangeAddress } from "../../../workbook/names/named-range-address";
import { validateNamedRanges } from "../../../workbook/names/validate-names";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import type { WorkbookName } from "../../../workbook/model/workbook-name";
import { namePlace, saysPlace } from "../cells/refusal-place";
import type { ConvertedNameRecord } from "../grid-workbook";

const mostRecords = 1_000;

const hidden = 0x1;
const macro = 0x2 | 0x4 | 0x8;
const futureFunction = 0x20000;

/** The same model with these names. */
export function readConvertedNames(
  model: WorkbookModel,
  records: readonly ConvertedNameRecord[] | undefined,
): WorkbookModel {
  if (!records) return model;
  if (!Array.isArray(records) || records.length > mostRecords)
    throw new Error("Unsupported converted workbook names. The source file is unchanged.");
  const namedRanges = records.flatMap((record) => readName(model, record) ?? []);
  if (namedRanges.length === 0) return model;
  const named = { ...model, namedRanges };
  validateNamedRanges(named);
  return named;
}

/**
 * Whether programs keep a name for themselves, such as that of the rows on every printed page.
 * It has no meaning here, so its definition is not to be read: it may be of any kind.
 */
export function isBuiltInName(name: string): boolean {
  return /^_xlnm\./i.test(name);
}

/** Nothing for placeholders. */
function readName(model: WorkbookModel, record: ConvertedNameRecord): WorkbookName | undefined {
  return saysPlace(
    () => namePlace(String(record.Name)),
    () => {
      const name = nameOf(model, record);
      if (name) validateNamedRanges({ ...model, namedRanges: [name] });
      return name;
    },
  );
}

function nameOf(
  { sheets }: WorkbookModel,
  { Name, Ref, Sheet, Flags = 0, Hidden, Comment, Deleted }: ConvertedNameRecord,
): WorkbookName | undefined {
  const isReference =
    typeof Ref === "string" || typeof Ref === "boolean" || Number.isFinite(Ref as number);
  if (typeof Name !== "string" || !isReference)
    throw new Error("Invalid converted workbook name. The source file is unchanged.");
  if (isBuiltInName(Name)) return undefined;
  // Each newer function that a file calls has a name without a meaning.
  const isPlaceholder = /^_xlfn\./i.test(Name) && Ref === "#NAME?" && Sheet === undefined;
  if (isPlaceholder && (Flags === 0xb || Flags === (futureFunction | 0xb))) return undefined;
  if (Flags & futureFunction)
    throw new Error("Unsupported future-function name record. The source file is unchanged.");
  if (Flags & macro)
    throw new Error(
      "Active workbook names are not supported in converted copies. The source file is unchanged.",
    );
  const owner = sheets[Sheet ?? 0]?.name;
  if (owner === undefined)
    throw new Error("Invalid converted name scope. The source file is unchanged.");

  const text = (typeof Ref === "boolean" ? String(Ref).toUpperCase() : String(Ref)).replace(
    /^=/,
    "",
  );
  return {
    name: Name,
    ...(absoluteTarget(text) ?? {
      sheet: owner,
      formula: namedFormula(formulaFromFile(text), { allowRelative: true }),
    }),
    ...((Hidden || Flags & hidden) && { hidden: true }),
    ...(Comment !== undefined && { comment: Comment }),
    ...(Deleted && { binaryDeleted: true }),
    ...(Sheet !== undefined && { scope: owner }),
  };
}

const cell = String.raw`\$[A-Z]{1,3}\$[1-9]\d*`;
const absoluteRange = new RegExp(`^${cell}(?::${cell})?$`, "i");

/** A range whose every row and column is absolute. */
function absoluteTarget(text: string): Pick<WorkbookName, "sheet" | "ref"> | undefined {
  const qualifier = sheetQualifier(text, 0);
  const range = qualifier && text.slice(qualifier.end);
  const isElsewhere = qualifier?.sheet?.includes("["); // in another workbook, which is refused
  if (!qualifier?.sheet || isElsewhere || !absoluteRange.test(range!)) return undefined;
  return { sheet: qualifier.sheet, ref: namedRangeAddress(range) };
}

/** One record for each name, in the model's order. */
export function writeConvertedNames(model: WorkbookModel): ConvertedNameRecord[] {
  return validateNamedRanges(model).map((entry): ConvertedNameRecord => {
    const { name, scope, comment } = entry;
    const index = scope ? model.sheets.findIndex((sheet) => isSameName(sheet.name, scope)) : -1;
    return {
      Name: name,
      Ref: writtenReference(entry),
      ...(index >= 0 && { Sheet: index }),
      ...(entry.binaryDeleted && { Deleted: true }),
      ...(entry.hidden && { Hidden: true }),
      ...(comment !== undefined && { Comment: comment }),
    };
  });
}

function writtenReference({ sheet, ref, formula }: WorkbookName): string {
  if (formula) return formula.slice(1);
  if (ref === "#REF!") return ref;
  return quotedSheet(sheet) + ref!.replace(/([A-Z]+)(\d+)/gi, "$$$1$$$2");
}
