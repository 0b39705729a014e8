// The defined names of an imported workbook.

import {
  attribute,
  givenAttribute,
  textContent,
  type XmlDocument,
  type XmlElement,
} from "../../../core/office/xml/xml-tree";
import { sheetQualifier } from "../../../formula/formula-scanner";
import { namedFormula } from "../../../functions/named-formula";
import type { WorkbookModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";
import { namedRangeAddress } from "../../names/named-range-address";
import { validateNamedRanges } from "../../names/validate-names";
import { readNameMetadata } from "../own/defined-names";
import { formulaFromFile } from "./formula-from-file";
import type { ImportIssues } from "./issues/import-issues";
import {
  annotateNameSources,
  definedNameElements,
  isBuiltinName,
  ownerSheet,
} from "./name-sources";

/** Gives the model with its names. Those that it can't hold are left out, and reported. */
export function importNames(
  book: XmlDocument,
  model: WorkbookModel,
  issues: ImportIssues,
): WorkbookModel {
  const sheets = model.sheets.map(({ name }) => name);
  const names: WorkbookName[] = [];
  for (const node of definedNameElements(book)) {
    const isBuiltin = isBuiltinName(attribute(node, "", "name"));
    try {
      if (isBuiltin) readNameMetadata(node);
      else names.push(readName(node, sheets));
    } catch {
      issues.add(
        isBuiltin
          ? "unsupported built-in workbook names"
          : "formula-defined or unsupported workbook names",
      );
    }
  }
  const named = names.length > 0 ? { ...model, namedRanges: names } : model;
  try {
    validateNamedRanges(named);
    annotateNameSources(book, named);
  } catch {
    issues.add("invalid workbook names");
  }
  return named;
}

function readName(node: XmlElement, sheets: readonly string[]): WorkbookName {
  const scope = ownerSheet(node, sheets);
  if (scope === undefined && givenAttribute(node, "", "localSheetId") !== undefined)
    throw new Error("A name belongs to a missing worksheet.");
  const text = textContent(node).trim();
  return {
    name: attribute(node, "", "name"),
    ...(rangeMeaning(text) ?? {
      sheet: scope ?? sheets[0]!,
      formula: namedFormula(formulaFromFile(text), { allowRelative: true }),
    }),
    ...readNameMetadata(node),
    ...(scope === undefined ? {} : { scope }),
  };
}

const lockedCell = String.raw`\$[A-Z]{1,3}\$[1-9][0-9]*`;
const lockedRange = new RegExp(`^${lockedCell}(?::${lockedCell})?$`, "i");

/** Nothing for a text that isn't one fixed range of a size that names may have. */
function rangeMeaning(text: string): Pick<WorkbookName, "sheet" | "ref"> | undefined {
  const qualifier = sheetQualifier(text, 0);
  const range = text.slice(qualifier?.end);
  if (!qualifier?.sheet || !lockedRange.test(range)) return undefined;
  try {
    return { sheet: qualifier.sheet, ref: namedRangeAddress(range) };
  } catch {
    return undefined;
  }
}
