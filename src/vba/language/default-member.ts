// Finds the default member of a class, which its source marks with an attribute.

import { vbaFailure } from "../runtime/values/failures";
import { canonical } from "./tokens";

const mention = /^\s*Attribute\s.*\.VB_UserMemId\b/i;
const form = /^\s*Attribute\s+([a-z_]\w*[$%!#@&]?)\.VB_UserMemId\s*=\s*(-?\d+)\s*(?:'.*)?$/i;

/** The member whose dispatch number is 0. Conditional compilation doesn't count. */
export function defaultVbaMember(source: string): string | null {
  if (!/VB_UserMemId/i.test(source)) return null;
  const numbers = new Map<string, number>();
  for (const line of source.split(/\r?\n/)) {
    if (!mention.test(line)) continue;
    const found = form.exec(line);
    const number = Number(found?.[2]);
    if (!found || number < -(2 ** 31) || number >= 2 ** 31)
      throw vbaFailure("Invalid VBA member dispatch attribute.");
    const name = canonical(found[1]!);
    if ((numbers.get(name) ?? number) !== number)
      throw vbaFailure("Conflicting VBA member dispatch attributes.");
    numbers.set(name, number);
  }
  const defaults = [...numbers].filter(([, number]) => number === 0);
  if (defaults.length > 1) throw vbaFailure("A VBA class can have only one default member.");
  return defaults[0]?.[0] ?? null;
}
