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
  const entries = namesByKey(namedRanges).get(nameKey(name)) ?? [];
  return (
    entries.find((entry) => isSameName(nameScope(entry), sheetName)) ??
    entries.find((entry) => nameScope(entry) === "")
  );
}

// Every formula that uses a name asks, so each list of names is sorted out once.
const sortedNames = new WeakMap<readonly WorkbookName[], Map<string, WorkbookName[]>>();

function namesByKey(names: readonly WorkbookName[]): Map<string, WorkbookName[]> {
  const known = sortedNames.get(names);
  if (known) return known;
  const byKey = new Map<string, WorkbookName[]>();
  for (const entry of names) {
    const key = nameKey(entry.name);
    const sameName = byKey.get(key);
    if (sameName) sameName.push(entry);
    else byKey.set(key, [entry]);
  }
  sortedNames.set(names, byKey);
  return byKey;
}

export function findWorksheet<Sheet extends { readonly name: string }>(
  { sheets }: { readonly sheets: readonly Sheet[] },
  name: string,
): Sheet | undefined {
  const key = nameKey(name);
  return sheets.find((sheet) => nameKey(sheet.name) === key);
}
