// The characters of SYLK texts. Those that would end a field or a line, and in older files
// all beyond ASCII, are written as an escape with one or two more characters.

import { officeTextDecoder } from "../../../core/office/office-text-decoder";

const escape = "\x1b";

const accents: Record<string, string> = {
  A: "\u0300",
  B: "\u0301",
  C: "\u0302",
  D: "\u0303",
  H: "\u0308",
  J: "\u030a",
  K: "\u0327",
};

const signs: Record<string, string> = Object.fromEntries(
  "0° 1± 2² 3³ 5µ 6¶ 7· !¡ \"¢ #£ (¤ %¥ '§ +« ;» <¼ =½ >¾ ?¿ {ß S© R® Q¹ aÆ cª iØ jŒ kº bÐ lÞ qæ sð yø zœ |þ"
    .split(" ")
    .map(([letter, sign]) => [letter, sign]),
);

const escaped = /\x1b(?:N([ABCDHJK])([A-Za-z])|N([!-~])|([ -/])([0-?]))/g;

/** Leaves a semicolon alone that would look like the end of a field. */
export function decodeSylkText(text: string): string {
  if (!text.includes(escape)) return text;
  return text.replace(
    escaped,
    (whole, accent?: string, letter?: string, sign?: string, high?: string, low?: string) => {
      if (accent) return (letter! + accents[accent]).normalize("NFC");
      if (sign) return signs[sign] ?? whole;
      const byte = ((high!.charCodeAt(0) - 0x20) << 4) | (low!.charCodeAt(0) - 0x30);
      const character = western.decode(Uint8Array.of(byte));
      return character === ";" ? ";;" : character;
    },
  );
}

const western = officeTextDecoder("windows-1252");

export function encodeSylkText(text: string): string {
  return text.replaceAll(";", ";;").replace(/[\n\r\t]/g, (character) => {
    const code = character.charCodeAt(0);
    return escape + String.fromCharCode(0x20 + (code >> 4), 0x30 + (code & 15));
  });
}
