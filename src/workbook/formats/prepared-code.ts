// Prepares a number format code for the formatter. Literal text, such as the
// "kg" of a weight, is swapped for private characters and put back afterwards,
// so that its letters are never taken for date or digit placeholders.

import { splitSections } from "./number-formatter";
import { Recent } from "./recent";

type CompiledNumberFormat = {
  /** The code with each literal replaced by a quoted marker. */
  format: string;
  sections: string[];
  /** How many sections format numbers. */
  numeric: number;
  /** Puts the literals back in place of their markers. */
  expand: (text: string) => string;
};

const compiled = new Recent<CompiledNumberFormat>();

export function compile(code: string): CompiledNumberFormat {
  return compiled.get(code) ?? compiled.store(code, prepare(code));
}

/** What passes as it is: fixed denominators, keywords, exponents. */
const keyword = /General|AM\/PM|A\/P|E[+-][0#]+/iy;
const denominator = /[0-9]+/y;
const shownLiterally = /[cfijkloptquvwxz1-9|+-]/i;

function prepare(code: string): CompiledNumberFormat {
  const literals = new Literals(code);
  let format = "";
  let position = 0;

  const copy = (length: number) => {
    format += code.slice(position, position + length);
    position += length;
  };
  const matchHere = (pattern: RegExp) => {
    pattern.lastIndex = position;
    return pattern.exec(code)?.[0].length ?? 0;
  };

  while (position < code.length) {
    const character = code[position];
    if (character === '"') {
      const end = code.indexOf('"', position + 1);
      if (end < 0) throw new Error("Incomplete number format quote.");
      format += literals.mark(code.slice(position + 1, end));
      position = end + 1;
    } else if (character === "\\") {
      if (position + 1 === code.length) throw new Error("Incomplete number format escape.");
      format += literals.mark(code[position + 1]);
      position += 2;
    } else if (character === "[") {
      const end = code.indexOf("]", position);
      if (end < 0) throw new Error("Incomplete number format bracket.");
      copy(end + 1 - position);
    } else if (character === "_" || character === "*") {
      copy(2);
    } else if (code[position - 1] === "/" && /[1-9]/.test(character)) {
      copy(matchHere(denominator));
    } else {
      const length = matchHere(keyword);
      if (length > 0) copy(length);
      else if (shownLiterally.test(character)) {
        format += literals.mark(character);
        position += 1;
      } else copy(1);
    }
  }

  const sections = splitSections(format);
  const endsInText = sections.length < 4 && sections[sections.length - 1].includes("@");
  return {
    format,
    sections,
    numeric: sections.length - (endsInText ? 1 : 0),
    expand: (text) => literals.expand(text),
  };
}

/** The literals of one code, each under a marker character that the code doesn't hold. */
class Literals {
  readonly #code: string;
  readonly #texts = new Map<string, string>();
  #next = 0xe000;

  constructor(code: string) {
    this.#code = code;
  }

  mark(text: string): string {
    while (this.#code.includes(String.fromCharCode(this.#next))) this.#next += 1;
    const marker = String.fromCharCode(this.#next++);
    this.#texts.set(marker, text);
    return `"${marker}"`;
  }

  expand(text: string): string {
    if (this.#texts.size === 0) return text;
    return text.replace(/[\uE000-\uF8FF]/g, (marker) => this.#texts.get(marker) ?? marker);
  }
}
