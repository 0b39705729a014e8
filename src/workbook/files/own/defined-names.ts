// Writes the defined names of a workbook, and reads what stands beside them in a file.

import { givenAttribute, type XmlElement } from "../../../core/office/xml/xml-tree";
import { escapeAttribute } from "../../../core/office/xml/write-xml";
import { quotedSheet } from "../../../formula/formula-scanner";
import { isSameName } from "../../../formula/identifiers";
import { writeOoxmlFormula } from "../../../formula/rewriting/ooxml-formula";
import type { WorkbookModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";
import { decodeNameComment, encodeNameComment } from "../../names/name-comment";
import { nameScope } from "../../names/find-name";
import { validateNamedRanges, validateNameMetadata } from "../../names/validate-names";
import { worksheetPrintNames } from "../../print/print-names";
import { booleanAttribute } from "../native-attributes";
import { sheetFilter } from "./filters";
import { attributeText, elementText } from "./worksheet-markup";

/**
 * The `definedNames` element, or nothing where there are no names: first those of the
 * workbook in their order, then print areas and titles, then the ranges of filters.
 */
export function namedRangesXml(model: Pick<WorkbookModel, "sheets" | "namedRanges">): string {
  const names = validateNamedRanges(model);
  const builtin: BuiltinName[] = [...worksheetPrintNames(model), ...filterNames(model)];
  if (names.length === 0 && builtin.length === 0) return "";
  const entries = [
    ...names.filter(({ binaryDeleted }) => !binaryDeleted).map((name) => definedName(name, model)),
    ...builtin.map(
      ({ name, index, value, hidden }) =>
        `<definedName name="${name}" localSheetId="${index}"${hidden ? ' hidden="1"' : ""}>${elementText(value)}</definedName>`,
    ),
  ];
  return `<definedNames>${entries.join("")}</definedNames>`;
}

type BuiltinName = { name: string; index: number; value: string; hidden?: boolean };

/** Without these, other programs hide a filter's rows but know nothing of the filter. */
function filterNames({ sheets }: Pick<WorkbookModel, "sheets">): BuiltinName[] {
  return sheets.flatMap((sheet, index) => {
    const filter = sheetFilter(sheet);
    if (!filter) return [];
    const value = quotedSheet(sheet.name) + lockedRange(filter.ref);
    return [{ name: "_xlnm._FilterDatabase", index, value, hidden: true }];
  });
}

function definedName(entry: WorkbookName, { sheets }: Pick<WorkbookModel, "sheets">): string {
  const scope = nameScope(entry);
  const sheetId = sheets.findIndex(({ name }) => isSameName(name, scope));
  return (
    `<definedName name="${attributeText(entry.name)}"` +
    (scope ? ` localSheetId="${sheetId}"` : "") +
    (entry.hidden ? ' hidden="1"' : "") +
    ("comment" in entry ? ` comment="${escapeAttribute(encodeNameComment(entry.comment!))}"` : "") +
    `>${elementText(meaning(entry, sheets))}</definedName>`
  );
}

function meaning({ sheet, ref, formula }: WorkbookName, sheets: WorkbookModel["sheets"]): string {
  if (formula !== undefined) return writeOoxmlFormula(formula, { sheets, sheet, cell: "A1" });
  return ref === "#REF!" ? ref : quotedSheet(sheet) + lockedRange(ref!);
}

/** "A1:B2" as "$A$1:$B$2". */
function lockedRange(ref: string): string {
  return ref.replace(/\$?([A-Z]+)\$?([0-9]+)/gi, "$$$1$$$2").toUpperCase();
}

const knownBuiltin = /^_xlnm\.(?:Print_Area|Print_Titles|_FilterDatabase)$/i;

/** What a `definedName` element says besides the name and its meaning. Refuses what we can't keep. */
export function readNameMetadata(element: XmlElement): Pick<WorkbookName, "hidden" | "comment"> {
  const value = (name: string) => givenAttribute(element, "", name);
  const name = value("name") ?? "";
  if (/^_xlnm\./i.test(name) && !knownBuiltin.test(name))
    throw new Error("This built-in workbook name is not supported yet.");
  const isHidden = booleanAttribute(element, "hidden", false, "Invalid workbook name visibility.");
  if (["function", "vbProcedure", "xlm"].some((name) => !/^(?:0|false)$/.test(value(name) ?? "0")))
    throw new Error("Active Excel macro/function names are not supported.");
  const comment = value("comment");
  const metadata = {
    ...(isHidden ? { hidden: true } : {}),
    ...(comment === undefined ? {} : { comment: decodeNameComment(comment) }),
  };
  validateNameMetadata(metadata);
  return metadata;
}
