// The fonts of an RTF file. They matter for one thing: each says in which code page its
// text is written.

import { officeTextDecoder } from "../../../../core/office/office-text-decoder";
import type { GroupState } from "./group-state";

const mostFonts = 4_096;
const largestNumber = 65_535;
const longestLetter = 2; // bytes

const decoderNames = new Map([
  [874, "windows-874"],
  [932, "shift_jis"],
  [936, "gbk"],
  [949, "euc-kr"],
  [950, "big5"],
  [10000, "macintosh"],
  [10007, "x-mac-cyrillic"],
  ...Array.from({ length: 9 }, (_, i) => [1250 + i, `windows-${1250 + i}`] as const),
]);

const codePageOfCharset = new Map([
  [0, 1252],
  [77, 10000],
  [89, 10007],
  [128, 932],
  [129, 949],
  [134, 936],
  [136, 950],
  [161, 1253],
  [162, 1254],
  [163, 1258],
  [177, 1255],
  [178, 1256],
  [186, 1257],
  [204, 1251],
  [222, 874],
  [238, 1250],
]);

/** Means the character set of the document. */
const defaultCharset = 1;

type Decode = (bytes: string) => string;

export type Font = { charset?: number; codepage?: number };

export class RtfFonts {
  readonly #fonts = new Map<number, Font>();
  readonly #decoders = new Map<number, Decode>();
  #codePage = 1252;
  #defaultFont = 0;

  /** Takes in a word of the font table. */
  define(word: string, parameter: number, group: GroupState): void {
    if (word === "f") {
      checkNumber(parameter, "Invalid RTF font number.");
      group.fontDefinition = this.#fonts.get(parameter) ?? this.#newFont(parameter);
    } else if (word === "fcharset" || word === "cpg") {
      if (!group.fontDefinition) throw new Error("Invalid RTF font encoding.");
      checkNumber(parameter, "Invalid RTF font encoding.");
      group.fontDefinition[word === "cpg" ? "codepage" : "charset"] = parameter;
    }
  }

  #newFont(number: number): Font {
    if (this.#fonts.size === mostFonts) throw new Error("RTF has too many fonts.");
    const font: Font = {};
    this.#fonts.set(number, font);
    return font;
  }

  /** Whether the word says something about the letters of the document or of a group. */
  choose(word: string, parameter: number, group: GroupState): boolean {
    switch (word) {
      case "f":
        checkNumber(parameter, "Invalid RTF font number.");
        group.font = parameter;
        return true;
      case "deff":
        checkNumber(parameter, "Invalid RTF default font.");
        this.#defaultFont = parameter;
        return true;
      case "ansicpg":
        checkNumber(parameter, "Invalid RTF code page.");
        this.#codePage = parameter;
        return true;
      case "mac":
        this.#codePage = 10000;
        return true;
      case "pc":
        this.#codePage = 437;
        return true;
      case "pca":
        this.#codePage = 850;
        return true;
      default:
        return false;
    }
  }

  /** Text with one character for each byte, as it is meant in a font. */
  decode(bytes: string, font = this.#defaultFont): string {
    const decode = this.#decoder(this.#codePageOf(this.#fonts.get(font)));
    // All these code pages agree on ASCII.
    if (/^[\0-\x7f]*$/.test(bytes)) return bytes;
    try {
      return decode(bytes);
    } catch {
      throw new Error("Invalid RTF encoded text. The original is unchanged.");
    }
  }

  #codePageOf({ charset, codepage }: Font = {}): number | undefined {
    if (codepage !== undefined) return codepage;
    if (charset === undefined) return this.#codePage;
    if (charset === defaultCharset) return this.#codePage === 1252 ? 1252 : undefined;
    return codePageOfCharset.get(charset);
  }

  #decoder(codePage = 0): Decode {
    const known = this.#decoders.get(codePage);
    if (known) return known;
    const name = decoderNames.get(codePage);
    if (!name)
      throw new Error(
        "This RTF font character set or code page is not implemented yet. The original is unchanged.",
      );
    const decoder = decoderOf(name);
    this.#decoders.set(codePage, decoder);
    return decoder;
  }
}

/** Remembers single letters, as some files put something between all of them. */
function decoderOf(name: string): Decode {
  const decoder = officeTextDecoder(name);
  const letters = new Map<string, string>();
  return (bytes) => {
    if (bytes.length > longestLetter) return decoder.decode(Buffer.from(bytes, "latin1"));
    const letter = letters.get(bytes) ?? decoder.decode(Buffer.from(bytes, "latin1"));
    letters.set(bytes, letter);
    return letter;
  };
}

function checkNumber(value: number, sentence: string): void {
  if (value < 0 || value > largestNumber) throw new Error(sentence);
}
