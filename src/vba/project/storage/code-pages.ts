// The code pages in which macro projects keep their texts. Every one of them can be
// read. Those with one byte for each character, and UTF-8, can also be written.

import { officeTextDecoder } from "../../../core/office/office-text-decoder";

export type Decode = (bytes: Uint8Array) => string;
export type Encode = (text: string) => Uint8Array;

const utf8 = 65001;

const singleByte = new Map<number, string>([[874, "windows-874"]]);
for (let page = 1250; page <= 1258; page += 1) singleByte.set(page, `windows-${page}`);

const encodings = new Map([
  ...singleByte,
  [utf8, "utf-8"],
  [932, "shift_jis"],
  [936, "gbk"],
  [949, "euc-kr"],
  [950, "big5"],
]);

/** What it gives fails on malformed bytes. */
export function decoder(codepage: number): Decode {
  const encoding = encodings.get(codepage);
  if (!encoding) throw unsupportedCodePage(String(codepage));
  return strictDecoder(encoding);
}

export function unsupportedCodePage(codepage: string): Error {
  return new Error(`This VBA project uses an unsupported source code page: ${codepage}`);
}

export const decodeUtf16 = strictDecoder("utf-16le");

function strictDecoder(encoding: string): Decode {
  const decoder = officeTextDecoder(encoding);
  return (bytes) => {
    try {
      return decoder.decode(bytes);
    } catch (error) {
      throw new Error("This VBA project holds text that can’t be read.", { cause: error });
    }
  };
}

/** Fails for a text that would not come back as it is. */
export function encoder(codepage: number): Encode {
  const decode = decoder(codepage);
  if (codepage === utf8)
    return (text) => {
      const encoded = Buffer.from(text);
      if (decode(encoded) !== text) throw new Error("VBA source contains invalid Unicode.");
      return encoded;
    };
  if (!singleByte.has(codepage))
    throw new Error("Editing this VBA source code page is not supported yet.");

  const bytes = bytesOfCharacters(decode);
  return (text) => {
    const encoded = Uint8Array.from(text, (character) => {
      const byte = bytes.get(character);
      if (byte === undefined)
        throw new Error(
          "This source contains a character outside the VBA project’s code page. The original is unchanged.",
        );
      return byte;
    });
    if (decode(encoded) !== text) throw new Error("VBA source cannot be encoded without changes.");
    return encoded;
  };
}

/** Where two bytes mean the same character, the smaller one writes it. */
function bytesOfCharacters(decode: Decode): Map<string, number> {
  const bytes = new Map<string, number>();
  for (let byte = 255; byte >= 0; byte -= 1) {
    const character = ifMeant(decode, byte);
    if (character?.length === 1) bytes.set(character, byte);
  }
  return bytes;
}

/** Some bytes mean nothing in their code page. */
function ifMeant(decode: Decode, byte: number): string | undefined {
  try {
    return decode(Uint8Array.of(byte));
  } catch {
    return undefined;
  }
}
