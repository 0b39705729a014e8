// Defines the lists of an RTF file. Every list of the document has a definition of its own,
// with all nine levels, though its items only use the one on which they stand.

const mostLevels = 9;
const mostLists = 2_000;

/** Twips from the margin to an item's text. */
export function listIndent(depth: number): number {
  return 720 * (depth + 1);
}

export class RtfLists {
  /** The first number of each list, nothing for bullets. */
  readonly #starts: (number | undefined)[] = [];

  /** Gives the number by which the list's items name it. */
  add(depth: number, start: number | undefined): number {
    if (depth >= mostLevels || this.#starts.length === mostLists)
      throw new Error(
        "RTF lists exceed the supported nine levels or 2,000 list definitions. The original is unchanged.",
      );
    return this.#starts.push(start);
  }

  /** The tables that go before the text. */
  tables(): string {
    if (this.#starts.length === 0) return "";
    const definitions = this.#starts.map(definition).join("");
    const overrides = this.#starts.map(
      (_, i) => `{\\listoverride\\listid${i + 1}\\listoverridecount0\\ls${i + 1}}`,
    );
    return `{\\*\\listtable${definitions}}{\\*\\listoverridetable${overrides.join("")}}`;
  }
}

function definition(start: number | undefined, index: number): string {
  const levels = Array.from({ length: mostLevels }, (_, depth) => level(start, depth));
  const id = index + 1;
  return `{\\list\\listtemplateid${id}${levels.join("")}{\\listname ;}\\listid${id}}`;
}

function level(start: number | undefined, depth: number): string {
  const format = start === undefined ? 23 : 0;
  // A label begins with its length, and the numbers tell where in it the level's own stands.
  const label =
    start === undefined
      ? "{\\leveltext \\'01\\u8226?;}{\\levelnumbers;}"
      : `{\\leveltext \\'02\\'0${depth}.;}{\\levelnumbers\\'01;}`;
  const indent = listIndent(depth);
  return `{\\listlevel\\levelnfc${format}\\levelnfcn${format}\\leveljc0\\levelfollow0\\levelstartat${start ?? 1}${label}\\fi-360\\li${indent}\\tx${indent}}`;
}
