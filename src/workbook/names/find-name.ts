// Finds worksheets and names. A name may stand for one thing on a worksheet and for
// another everywhere else: the worksheet's own comes first.

import { isSameName, nameKey } from "../../formula/identifiers";
import type { WorkbookName } from "../model/workbook-name";

/** What the resolution of names reads of a workbook. */
export type NamedWorkbook = {
  readonly sheets: readonly { readonly name: string }[];
  readonly namedRanges?: readonly WorkbookName[] | undefined;
};

/** The empty text for a name that every worksheet sees. */
export function nameScope(entry: WorkbookName): string {
  return entry.scope ?? "";
}

/** The name as the worksheet sees it. An empty worksheet name sees the workbook's names only. */
export function findNamedRange(
  { namedRanges }: Pick<NamedWorkbook, "namedRanges">,
  sheetName: string,
  name: string,
): WorkbookName | undefined {
  if (!namedRanges || namedRanges.length === 0) return undefined;
  const key = nameKey(name);
  let everywhere: WorkbookName | undefined;
  for (const entry of namedRanges) {
    if (nameKey(entry.name) !== key) continue;
    const scope = nameScope(entry);
    if (isSameName(scope, sheetName)) return entry;
    if (scope === "") everywhere ??= entry;
  }
  return everywhere;
}

export function findWorksheet<Sheet extends { readonly name: string }>(
  { sheets }: { readonly sheets: readonly Sheet[] },
  name: string,
): Sheet | undefined {
  const key = nameKey(name);
  return sheets.find((sheet) => nameKey(sheet.name) === key);
}
