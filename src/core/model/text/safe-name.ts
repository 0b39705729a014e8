// Names of files that are made from a text which comes from elsewhere.

import { cutText } from "./cut-text";

// What no system takes in a file name.
const refusedCharacters = /[<>:"/\\|?*\u0000-\u001f]/g;

export function safeName(
  text: string,
  { replacement, longest, otherwise }: { replacement: string; longest: number; otherwise: string },
): string {
  return cutText(text.replace(refusedCharacters, replacement), longest) || otherwise;
}
