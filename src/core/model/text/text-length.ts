// How many bytes texts take, counted without encoding them: the limits of models
// are stated in bytes, and one may hold a hundred thousand texts.

import { assertModelUnicode } from "./unicode";

const firstSurrogate = 0xd800;
const lastSurrogate = 0xdfff;

/** In UTF-8. Half a surrogate pair counts 2, which makes 4 for a whole one. */
export function utf8Length(text: string): number {
  let bytes = text.length;
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code > 0x7f) bytes += extraBytes(code);
  }
  return bytes;
}

/** In JSON, with quotation marks and escapes. Refuses texts that a file can't carry. */
export function jsonLength(text: string): number {
  let bytes = text.length + 2;
  let mayBeUnsound = false;
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code > 0x7f) {
      bytes += extraBytes(code);
      if (code >= firstSurrogate) mayBeUnsound = true;
    } else if (code < 32) bytes += hasShortEscape(code) ? 1 : 5;
    else if (code === 34 || code === 92) bytes += 1; // quotation mark, backslash
  }
  if (mayBeUnsound) assertModelUnicode(text);
  return bytes;
}

function extraBytes(code: number): number {
  return code > 0x7ff && (code < firstSurrogate || code > lastSurrogate) ? 2 : 1;
}

/** \b \t \n \f \r */
function hasShortEscape(code: number): boolean {
  return code === 8 || code === 9 || code === 10 || code === 12 || code === 13;
}
