// Values where a name, a definition or a comment is expected as text.

import { sheetQualifier } from "../../../../formula/formula-scanner";
import { identifierWhole } from "../../../../formula/identifiers";
import { VbaError } from "../../../runtime/values/failures";
import { isVbaNull, type VbaValue } from "../../../runtime/values/vba-value";

export function nameText(value: VbaValue): string {
  if (typeof value === "string") return value;
  if (value === undefined) return "";
  if (typeof value === "boolean") return value ? "True" : "False";
  if (typeof value === "number" && Number.isFinite(value)) return String(value);
  throw new VbaError(isVbaNull(value) ? 94 : 13);
}

/** `Sheet1!Total` says which worksheet's name it is. */
export function qualifiedName(value: VbaValue): { sheet: string | undefined; name: string } {
  const text = nameText(value);
  const qualifier = sheetQualifier(text, 0);
  const name = text.slice(qualifier?.end);
  if (!qualifier?.sheet || !identifierWhole.test(name)) return { sheet: undefined, name: text };
  return { sheet: qualifier.sheet, name };
}
