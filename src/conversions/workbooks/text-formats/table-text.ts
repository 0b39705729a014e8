// What the small table formats share: how their bytes become text, and how a writer says
// that a format has no room for a cell.

import { officeTextDecoder } from "../../../core/office/office-text-decoder";

/**
 * Bytes that are valid UTF-8 are UTF-8. Others have the encoding that the file names, by its
 * usual label, or the one of Western Windows, which no bytes contradict.
 */
export function decodeTableText(bytes: Uint8Array, label = "windows-1252"): string {
  const isUtf16 = bytes[0] === 0xff && bytes[1] === 0xfe;
  for (const encoding of [isUtf16 ? "utf-16le" : "utf-8", label])
    try {
      return officeTextDecoder(encoding).decode(bytes);
    } catch {
      // The next one fits.
    }
  return officeTextDecoder("windows-1252").decode(bytes);
}

const westernBytes = new Map(
  [
    ...officeTextDecoder("windows-1252").decode(Uint8Array.from({ length: 256 }, (_, at) => at)),
  ].map((character, byte) => [character, byte]),
);

/** The text in windows-1252. Nothing for a text with other characters. */
export function westernText(text: string): Uint8Array | undefined {
  const bytes = Buffer.alloc(text.length);
  for (let at = 0; at < text.length; at++) {
    const byte = westernBytes.get(text[at]!);
    if (byte === undefined) return undefined;
    bytes[at] = byte;
  }
  return bytes;
}

export function failIncomplete(format: string): never {
  throw new Error(`This ${format} file is incomplete or damaged. The original file is unchanged.`);
}

/** `reason` continues a sentence that begins with the cell. */
export function failOverCell(sheet: string, address: string, reason: string): never {
  throw new Error(
    `${sheet}!${address} ${reason} Keep the XLSX original, or choose another format.`,
  );
}

/** A lone sign is none, and neither are -1.250,00 and the telephone number +49 (170) 1234. But -5 is a number. */
const startsFormula = /^'*\s*(?:[=@]|-\d+(?:\.\d+)?$|[+-](?!\s*$)(?![\d\s().,/%€$-]+$))/;

/**
 * Some programs run a text as a formula though the format says that it is one. An apostrophe
 * stops them, and `withoutGuard` takes it away again.
 */
export function guardedText(text: string): string {
  return startsFormula.test(text) ? `'${text}` : text;
}

export function withoutGuard(text: string): string {
  return text.startsWith("'") && startsFormula.test(text) ? text.slice(1) : text;
}
