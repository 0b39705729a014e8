// The styles of a binary Word file, as far as a plain text needs them: what the formatting of
// each says of characters.

import { FileNumbers } from "./file-numbers";

export type CharacterStyle = {
  base: number; // the number of the style that this one changes
  properties: Uint8Array;
};

const paragraphStyle = 1;
const characterStyle = 2;

/** By their numbers. Tables and lists have styles, too, which say nothing of characters. */
export function readStyles(sheet: Uint8Array): Map<number, CharacterStyle> {
  const numbers = new FileNumbers(sheet, "Invalid Word styles.");
  const styles = new Map<number, CharacterStyle>();
  const count = numbers.u16(2);
  const headLength = numbers.u16(4);
  let at = 2 + numbers.u16(0);
  for (let number = 0; number < count; number += 1) {
    const length = numbers.u16(at);
    const start = at + 2;
    at = start + evenLength(length);
    if (length === 0) continue; // a free number
    const kind = numbers.u16(start + 2) & 0xf;
    if (kind !== paragraphStyle && kind !== characterStyle) continue;
    const name = start + headLength;
    let list = name + 2 + (numbers.u16(name) + 1) * 2;
    // That of paragraphs stands before it.
    if (kind === paragraphStyle) list += 2 + evenLength(numbers.u16(list));
    const end = list + 2 + numbers.u16(list);
    styles.set(number, {
      base: numbers.u16(start + 2) >> 4,
      properties: sheet.subarray(list + 2, end),
    });
  }
  return styles;
}

const evenLength = (length: number) => length + (length % 2);
