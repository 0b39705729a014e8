// The characters, words, sentences and paragraphs of the story. Each list is made when it is
// first asked for, and kept until the text changes.

import { vbaFailure } from "../../../runtime/values/failures";
import type { DocumentRun } from "../document-run";
import { longestText } from "../text/edit-text";
import { endsBetween, wordCharacterUnits } from "./characters";
import { Division, type UnitEnds } from "./division";
import { wordSentenceUnits } from "./sentences";
import { hasThai, wordLexicalUnits } from "./words";

export type UnitName = "characters" | "words" | "sentences" | "paragraphs";

const tooLong: Record<UnitName, string> = {
  characters: "Word character text exceeds 100,000 characters.",
  words: "Word text exceeds 100,000 characters.",
  sentences: "Word sentence movement requires a main story of up to 100,000 characters.",
  paragraphs: "Word paragraph movement requires a main story of up to 100,000 characters.",
};

export class TextUnits {
  readonly #run: DocumentRun;
  readonly #characters = new Division({ divide: wordCharacterUnits, isSafe: endsBetween });
  readonly #words = new Division({
    divide: wordLexicalUnits,
    isSafe: (before) => before === "\r",
  });
  readonly #sentences = rememberedOf((text) =>
    Uint32Array.from(wordSentenceUnits(text, this.#run.tick)),
  );
  readonly #hasThai = rememberedOf(hasThai);
  readonly #hasLongCharacters = rememberedOf(
    (text) => /[\ud800-\udfff\u200c\u200d]/.test(text) || /\p{M}/u.test(text),
  );

  constructor(run: DocumentRun) {
    this.#run = run;
  }

  /** Where each unit of the story ends. */
  endsOf(unit: UnitName): UnitEnds {
    const { story, tick } = this.#run;
    const { text } = story;
    if (text.length > longestText) throw vbaFailure(tooLong[unit]);
    switch (unit) {
      case "characters":
        return this.#characters.endsOf(text, tick);
      case "words":
        return this.#words.endsOf(text, tick);
      case "sentences":
        return this.#sentences(text);
      case "paragraphs":
        return Uint32Array.from(story.starts.slice(1));
    }
  }

  /** Where words of that script end is in no list. */
  assertNoThai(start = 0, end = Infinity): void {
    const { text } = this.#run.story;
    if (this.#hasThai(text) && hasThai(text.slice(start, end)))
      throw vbaFailure("Thai Word lexical segmentation is not implemented yet.");
  }

  /** Whether some characters have more than one UTF-16 unit. */
  get hasLongCharacters(): boolean {
    return this.#hasLongCharacters(this.#run.story.text);
  }
}

/** Finds something out about a text once, until it is asked about another one. */
function rememberedOf<Value>(find: (text: string) => Value): (text: string) => Value {
  let known: { text: string; value: Value } | undefined;
  return (text) => {
    if (known?.text !== text) known = { text, value: find(text) };
    return known.value;
  };
}
