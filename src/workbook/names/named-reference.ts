// Turns a text that stands where a range is needed into that range: an address, or
// a name whose formula leads to one, over other names if need be. It fails with a
// worksheet error, or with a sentence where the text is no address at all.

import { sheetQualifier } from "../../formula/formula-scanner";
import { identifierWhole } from "../../formula/identifiers";
import {
  bindNamedFormulaWorksheet,
  hasWorksheetRelativeNameReferences,
  translateNamedFormula,
} from "../../formula/names/named-references";
import { failWith } from "../../formula/values/worksheet-errors";
import type { WorkbookName } from "../model/workbook-name";
import { findNamedRange, findWorksheet, type NamedWorkbook, nameScope } from "./find-name";
import { namedRangeAddress } from "./named-range-address";

type NamedReference = {
  sheet: string; // as written where the range was found
  ref: string; // upper-case and without "$"
};

/** How the name is used, for names that mean other cells on every worksheet. */
type NameUse = {
  caller: string; // the worksheet that such a name takes its cells from
  qualified: boolean; // reached as Sheet!Name, which leaves no such worksheet
};

const longestChain = 128; // names that lead to each other

const cellOrRange = /^\$?[a-z]{1,3}\$?[0-9]{1,7}(?::\$?[a-z]{1,3}\$?[0-9]{1,7})?$/i;

/**
 * `sheetName` is the worksheet of the text, or empty inside a name's own formula.
 * `seen` holds the names that are being resolved, and `origin` is the cell whose
 * formula asks, from which relative names are counted.
 */
export function namedReference(
  model: NamedWorkbook,
  sheetName: string,
  text: string,
  seen: Set<WorkbookName> = new Set(),
  origin?: string,
  use: NameUse = { caller: sheetName, qualified: false },
): NamedReference {
  const input = text.trim();
  const resolve = (entry: WorkbookName, isQualified: boolean) =>
    entryReference(model, entry, seen, origin, isQualified ? { ...use, qualified: true } : use);

  const entry = findNamedRange(model, sheetName, input);
  if (entry) return resolve(entry, false);

  const { sheet = sheetName, rest } = splitQualifier(input);
  const qualifiedEntry = rest === input ? undefined : findNamedRange(model, sheet, rest);
  if (qualifiedEntry) return resolve(qualifiedEntry, true);

  const ref = addressOrUnknownName(rest);
  if (!findWorksheet(model, sheet)) failWith("#REF!");
  return { sheet, ref };
}

/** Takes `Sales!B2` apart. Without a worksheet, the rest is the whole text. */
function splitQualifier(text: string): { sheet?: string; rest: string } {
  const qualifier = sheetQualifier(text, 0);
  if (!qualifier?.sheet || qualifier.end === text.length) return { rest: text };
  return { sheet: qualifier.sheet, rest: text.slice(qualifier.end) };
}

function addressOrUnknownName(text: string): string {
  try {
    return namedRangeAddress(text);
  } catch (error) {
    if (identifierWhole.test(text)) failWith("#NAME?");
    throw error;
  }
}

function entryReference(
  model: NamedWorkbook,
  entry: WorkbookName,
  seen: Set<WorkbookName>,
  origin: string | undefined,
  use: NameUse,
): NamedReference {
  if (seen.has(entry)) failWith("#CIRCULAR!");
  if (seen.size >= longestChain) failWith("#NUM!");
  if (entry.formula === undefined) {
    if (entry.ref === undefined || entry.ref === "#REF!") failWith("#REF!");
    return { sheet: entry.sheet, ref: entry.ref };
  }

  const scope = nameScope(entry);
  const next = { caller: scope || use.caller, qualified: scope === "" && use.qualified };
  const body = referenceBody(entry.formula, origin, next);
  seen.add(entry);
  try {
    return namedReference(model, "", body, seen, origin, next);
  } finally {
    seen.delete(entry);
  }
}

/** The reference or name that a name's formula consists of; constants and sums are neither. */
function referenceBody(formula: string, origin: string | undefined, use: NameUse): string {
  const isWorksheetRelative = hasWorksheetRelativeNameReferences(formula);
  if (isWorksheetRelative && use.qualified) failWith("#REF!");
  const moved = translateNamedFormula(formula, origin);
  const bound = isWorksheetRelative ? bindNamedFormulaWorksheet(moved, use.caller) : moved;
  const body = bound.replace(/^=/, "").trim();
  const { sheet, rest } = splitQualifier(body);
  if (rest === "#REF!") failWith("#REF!");
  if (/^(?:TRUE|FALSE)$/i.test(body)) failWith("#VALUE!");
  const isReference = identifierWhole.test(rest) || (sheet !== undefined && cellOrRange.test(rest));
  if (!isReference) failWith("#VALUE!");
  return body;
}
