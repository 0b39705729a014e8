// Takes an RTF file apart into groups, control words and text, in one pass.

const mostSteps = 300_000;
const mostGroups = 64; // open at once
const longestWord = 32; // letters
const longestParameter = 11; // digits

const blank = 0x20;
const notText = new Set([..."{}\\\r\n"].map((character) => character.charCodeAt(0)));

/** Is told of each part of a file in turn. Texts have one character for each byte. */
export type RtfListener = {
  openGroup(): void;
  closeGroup(): void;
  text(bytes: string): void;
  symbol(character: string): void; // a backslash with anything but a letter behind it
  control(word: string, parameter: number | undefined): void;
};

/** Control words that stand for one character of the text. */
export const characterWords = new Map([
  ["tab", "\t"],
  ["emspace", "\u2003"],
  ["enspace", "\u2002"],
  ["qmspace", "\u2005"],
  ["emdash", "—"],
  ["endash", "–"],
  ["bullet", "•"],
  ["lquote", "‘"],
  ["rquote", "’"],
  ["ldblquote", "“"],
  ["rdblquote", "”"],
]);

/** And those that do so behind a backslash. */
export const symbolCharacters = new Map([
  ["~", "\u00a0"],
  ["-", "\u00ad"],
  ["_", "\u2011"],
]);

/** The file is one group, with nothing but white space behind it. */
export function scanRtf(file: string, listener: RtfListener): void {
  new Scanner(file, listener).run();
}

class Scanner {
  readonly #file: string;
  readonly #listener: RtfListener;
  #at = 0;
  #groups = 0;
  #steps = 0;
  #isInText = false;

  constructor(file: string, listener: RtfListener) {
    this.#file = file;
    this.#listener = listener;
  }

  run(): void {
    do this.#next();
    while (this.#groups > 0 && this.#at < this.#file.length);
    if (this.#groups > 0) throw new Error("Incomplete RTF document or table.");
    for (; this.#at < this.#file.length; this.#at += 1) {
      this.#count();
      if (!/[\t-\r \xa0]/.test(this.#file[this.#at]!))
        throw new Error("Unexpected data after the RTF document.");
    }
  }

  #next(): void {
    const character = this.#file[this.#at]!;
    switch (character) {
      case "{":
        this.#count();
        this.#listener.openGroup();
        this.#groups += 1;
        if (this.#groups > mostGroups) throw new Error("RTF groups are too deeply nested.");
        this.#at += 1;
        return;
      case "}":
        this.#count();
        this.#listener.closeGroup();
        this.#groups -= 1;
        this.#at += 1;
        return;
      case "\r":
      case "\n":
        this.#count();
        this.#at += 1;
        return;
      case "\\":
        this.#escape(this.#file[this.#at + 1]);
        return;
      default:
        this.#countText();
        this.#listener.text(this.#take(isText));
    }
  }

  #escape(character: string | undefined): void {
    if (character === undefined) throw new Error("Incomplete RTF escape.");
    if (isLetter(character.charCodeAt(0))) return this.#controlWord();
    this.#at += 2;
    if (character === "'") return this.#byte();
    if (/[\\{}]/.test(character)) {
      this.#countText();
      return this.#listener.text(character);
    }
    if (symbolCharacters.has(character)) this.#countText();
    else this.#count();
    this.#listener.symbol(character);
  }

  #byte(): void {
    const digits = this.#file.slice(this.#at, this.#at + 2);
    this.#countText();
    if (!/^[0-9a-f]{2}$/i.test(digits)) throw new Error("Invalid RTF hexadecimal escape.");
    this.#at += 2;
    this.#listener.text(String.fromCharCode(Number.parseInt(digits, 16)));
  }

  #controlWord(): void {
    this.#at += 1;
    const word = this.#take(isLetter);
    const isNegative = this.#file[this.#at] === "-" && isDigit(this.#file.charCodeAt(this.#at + 1));
    if (isNegative) this.#at += 1;
    const digits = this.#take(isDigit);
    if (word === "u" || characterWords.has(word)) this.#countText();
    else this.#count();
    const next = this.#file.charCodeAt(this.#at);
    if (word.length > longestWord || digits.length > longestParameter || isLetter(next))
      throw new Error("Invalid RTF control parameter.");
    if (next === blank) this.#at += 1;
    const parameter = digits === "" ? undefined : Number(digits);
    this.#listener.control(word, isNegative ? -parameter! : parameter);
  }

  /** All characters from here on that pass. */
  #take(passes: (code: number) => boolean): string {
    const start = this.#at;
    while (passes(this.#file.charCodeAt(this.#at))) this.#at += 1;
    return this.#file.slice(start, this.#at);
  }

  /** Text is one step however its characters are written, or Cyrillic books would be too long. */
  #countText(): void {
    if (!this.#isInText) this.#count();
    this.#isInText = true;
  }

  #count(): void {
    this.#isInText = false;
    this.#steps += 1;
    if (this.#steps > mostSteps) throw new Error("RTF has too many controls or text segments.");
  }
}

function isDigit(code: number): boolean {
  return code >= 0x30 && code <= 0x39;
}

function isLetter(code: number): boolean {
  const lower = code | 0x20;
  return lower >= 0x61 && lower <= 0x7a;
}

/** There is no code behind the end of the file. */
function isText(code: number): boolean {
  return !notText.has(code) && !Number.isNaN(code);
}
