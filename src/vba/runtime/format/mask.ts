// The masks of Format, taken apart: up to four sections of single characters. Those in
// quotes or behind a backslash stand for themselves.

import { vbaFailure } from "../values/failures";

export type MaskToken = { readonly value: string; readonly literal: boolean };
export type Section = readonly MaskToken[];

const longestMask = 257;

export function sections(mask: string): Section[] {
  if (mask.length > longestMask)
    throw vbaFailure("VBA Format masks above 257 characters are not implemented yet.");
  if (mask.includes("\0"))
    throw vbaFailure("VBA Format masks containing NUL characters are not implemented yet.");
  const found: MaskToken[][] = [[]];
  let quoted = false;
  for (let at = 0; at < mask.length; at++) {
    const value = mask[at]!;
    if (value === '"') quoted = !quoted;
    else if (value === "\\" && !quoted) {
      const next = mask[++at];
      if (next === undefined) throw vbaFailure("Incomplete VBA Format escape is not implemented.");
      found.at(-1)!.push({ value: next, literal: true });
    } else if (value === ";" && !quoted) {
      if (found.length === 4) throw vbaFailure("VBA Format masks support up to four sections.");
      found.push([]);
    } else found.at(-1)!.push({ value, literal: quoted });
  }
  if (quoted) throw vbaFailure("Unclosed VBA Format literal is not implemented.");
  return found;
}

/** Whether the character means something, being one of these and not quoted. */
export function isSpecial({ value, literal }: MaskToken, characters: string): boolean {
  return !literal && characters.includes(value);
}

/** The characters as they stand. */
export function shownText(tokens: Section): string {
  return tokens.map(({ value }) => value).join("");
}

/** The characters that aren't quoted. */
export function openText(tokens: Section): string {
  return shownText(tokens.filter(({ literal }) => !literal));
}
