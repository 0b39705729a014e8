// WorksheetFunction: every function that formulas know, calculated as if it stood in the
// active cell, and some for dates that only macros have.

import { areaText } from "../../../formula/cell-area";
import { quotedSheet } from "../../../formula/formula-scanner";
import { VbaError, vbaFailure } from "../../runtime/values/failures";
import type { VbaValue } from "../../runtime/values/vba-value";
import { members, ownerMembers, type Member } from "../object-kinds";
import { rectangle } from "./cells";
import { dateFunction } from "./date-functions";
import { isExcelObject, type ExcelObject, type ExcelObjectKind } from "./excel-object";
import type { WorkbookRun } from "./workbook-run";

type Functions = ExcelObject<"worksheetFunctions">;

export const worksheetFunctionKind: ExcelObjectKind<"worksheetFunctions"> = {
  members: members<WorkbookRun, Functions>({
    ...ownerMembers,
    parent: ownerMembers.application,
  }),
  memberOf: (_functions, name): Member<WorkbookRun, Functions> => ({
    call: (run, _target, args) => calculate(run, name, args),
  }),
};

function calculate(run: WorkbookRun, name: string, args: readonly VbaValue[]): VbaValue {
  if (name === "offset") throw new VbaError(438);
  const texts = Array.from(args, (value) => argumentText(run, value));
  const dated = dateFunction(run, name, args);
  if (dated !== undefined) return resultOf(dated, dated === "#NUM!");
  // "_" stands for the dot, which names of macros can't have.
  const formula = `=${name.toUpperCase().replaceAll("_", ".")}(${texts.join(",")})`;
  // As a rule's formula it may read the cell that it stands in.
  const calculate = run.calculator(run.activeSheet);
  const { value, error } = calculate(formula, `validation:${run.activeCell}`);
  return resultOf(value, error);
}

function resultOf(value: VbaValue, isError: boolean): VbaValue {
  if (isError) throw vbaFailure(`Worksheet function failed: ${String(value)}`);
  return value;
}

function argumentText({ model }: WorkbookRun, value: VbaValue): string {
  if (typeof value === "string") return `"${value.replaceAll('"', '""')}"`;
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  if (typeof value === "number" && Number.isFinite(value)) return String(value);
  const sheet = isExcelObject(value, "range") && model.sheets[value.sheet];
  if (!sheet) throw vbaFailure("Unsupported worksheet-function argument.");
  return quotedSheet(sheet.name) + areaText(rectangle(value as ExcelObject<"range">));
}
