// Formulas as people write them. Files put a prefix before newer functions, which
// writeOoxmlFormula gives back.

import { normalizeFunctionPrefixes } from "../../../functions/formula-policy";

/** `text` has no "=". */
export function formulaFromFile(text: string): string {
  return `=${/_xlfn\./i.test(text) ? normalizeFunctionPrefixes(text) : text}`;
}
