// The lists of a document. Each has a definition of its own, so that no other list
// and no other program counts on in it.

import { hex8 } from "./hex8";
import { word, wordPart } from "./markup";
import { properties } from "./properties";

export type ListDefinition = { ordered: boolean; start: number; level: number };

const deepestLevel = 8;

/**
 * Every list can be moved to any of the nine levels in Word. Where a document has
 * more lists than this, that would take more room than a part may have.
 */
const mostCompleteLists = 1_000;

export class ListDefinitions {
  readonly #lists: ListDefinition[] = [];

  get isEmpty(): boolean {
    return this.#lists.length === 0;
  }

  /** The number by which paragraphs name the list. */
  add(list: ListDefinition): number {
    return this.#lists.push({ ...list, level: wordLevel(list.level) });
  }

  part(): string {
    const isComplete = this.#lists.length <= mostCompleteLists;
    const abstract = this.#lists.map((list, index) => {
      const levels = isComplete
        ? Array.from({ length: deepestLevel + 1 }, (_, i) => i)
        : [list.level];
      const content =
        word("nsid", { val: hex8(index + 1) }) +
        word("multiLevelType", { val: "multilevel" }) +
        levels.map((level) => listLevel(list, level)).join("");
      return word("abstractNum", { abstractNumId: index + 1 }, content);
    });
    const instances = this.#lists.map((_, index) =>
      word("num", { numId: index + 1 }, word("abstractNumId", { val: index + 1 })),
    );
    return wordPart("numbering", abstract.join("") + instances.join(""));
  }
}

function listLevel({ ordered, start }: ListDefinition, level: number): string {
  return properties(
    "lvl",
    {
      start: { val: start },
      numFmt: { val: ordered ? "decimal" : "bullet" },
      lvlText: { val: ordered ? `%${level + 1}.` : "•" },
      lvlJc: { val: "left" },
      pPr: properties("pPr", { ind: { left: listIndent(level), hanging: markWidth } }),
    },
    { ilvl: level },
  );
}

/** Word has nine levels; deeper lists stay on the last. */
export function wordLevel(level: number): number {
  return Math.min(level, deepestLevel);
}

/** From the margin to the text of an item, in twips. */
export function listIndent(level: number): number {
  return 720 * (level + 1);
}

export const markWidth = 360; // twips, from the mark of an item to its text
