// Defines, redefines and removes the names of a workbook. Renaming one, which follows
// its uses, stands elsewhere.

import { quotedSheet } from "../../../formula/formula-scanner";
import { isSameName } from "../../../formula/identifiers";
import { namedFormula } from "../../../functions/named-formula";
import { translateNamedFormula } from "../../../formula/names/named-references";
import type { WorkbookModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";
import { findNamedRange, nameScope } from "../../names/find-name";
import { namedRangeAddress } from "../../names/named-range-address";
import { validateNamedRanges } from "../../names/validate-names";

export type NameRequest = {
  name: string;
  sheet: string; // holds the range, or calculates the formula
  ref: string; // a range, or a formula that begins with "="
  scope?: string; // the worksheet that alone sees the name
  origin?: string; // the cell from which relative references were written
  comment?: string; // without one the old comment stays; an empty one removes it
};

/** A name that exists in the same scope is replaced in its place. */
export function defineWorkbookName(model: WorkbookModel, request: NameRequest): WorkbookModel {
  const { sheet, scope = "", comment } = request;
  if (comment !== undefined && typeof comment !== "string")
    throw new Error("Use a text workbook name comment.");
  const name = (request.name ?? "").trim();
  const names = model.namedRanges ?? [];
  const at = names.findIndex((entry) => isNamed(entry, name, scope));
  const before = names[at];
  const note = comment === "" ? undefined : (comment ?? before?.comment);
  const entry: WorkbookName = {
    name,
    sheet,
    ...meaning(model, request),
    ...(scope && { scope }),
    ...(before?.hidden && { hidden: true }),
    ...(note !== undefined && { comment: note }),
    ...(before?.sourceNameId !== undefined && { sourceNameId: before.sourceNameId }),
  };
  const namedRanges = before ? names.with(at, entry) : [...names, entry];
  const edited = { ...model, namedRanges };
  validateNamedRanges(edited);
  return edited;
}

/** Formulas that use the name stay as they are, and may then find another one. */
export function deleteWorkbookName(model: WorkbookModel, name: string, scope = ""): WorkbookModel {
  if (!model.namedRanges) return { ...model };
  const namedRanges = model.namedRanges.filter((entry) => !isNamed(entry, name, scope));
  return { ...model, namedRanges };
}

function isNamed(entry: WorkbookName, name: string, scope: string): boolean {
  return isSameName(entry.name, name) && isSameName(nameScope(entry), scope);
}

function meaning(
  model: WorkbookModel,
  { ref, sheet, origin }: NameRequest,
): Pick<WorkbookName, "ref" | "formula"> {
  const text = (ref ?? "").trim();
  if (!text.startsWith("=")) return { ref: namedRangeAddress(text) };
  // A name's formula is calculated for every worksheet, so it says whose names it means.
  const qualifyName = (name: string) => {
    const local = findNamedRange(model, sheet, name);
    return local?.scope ? quotedSheet(local.scope) + local.name : undefined;
  };
  const formula = namedFormula(text, { allowRelative: true, qualifyName });
  return { formula: origin ? translateNamedFormula(formula, origin, { store: true }) : formula };
}
