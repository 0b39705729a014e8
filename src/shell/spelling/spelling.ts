// Checks spelling by the dictionaries that the system has for all its programs.

import type { Spelling } from "../shell";
import { letters, systemDictionaries } from "./system-dictionaries";
import { spellChecker, WordChecker } from "./word-checker";
import { WrongWordFinder } from "./wrong-words";

const most = 5; // suggestions

export class SystemSpelling implements Spelling {
  readonly #program = spellChecker();
  #finders: WrongWordFinder[] | undefined; // one for each language
  #checkers: WordChecker[] | undefined;

  constructor(readonly dictionaries = systemDictionaries()) {}

  async isAvailable() {
    return this.#program !== undefined && this.dictionaries.length > 0;
  }

  /** A language says nothing about words in the letters of others. */
  async wrongWords(words: string[]) {
    if (!(await this.isAvailable())) return [];
    this.#finders ??= this.dictionaries.map(
      ({ path }) => new WrongWordFinder(this.#program!, path),
    );
    const scripts = this.dictionaries.map(({ language }) => letters(language));
    const known = words.filter(
      (word) => !/[\s\p{Cc}]/u.test(word) && scripts.some((script) => script.test(word)),
    );
    // With its hyphen a part may be right or wrong: “Arbeits-” is so in German, “est-” in French.
    const asked = known.flatMap((word) => [word, withoutHyphen(word)]);
    const wrong = await Promise.all(this.#finders.map((finder) => finder.wrongOf(asked)));
    const isWrong = (word: string) => wrong.every((words) => words.has(word));
    return known.filter((word) => isWrong(word) && isWrong(withoutHyphen(word)));
  }

  async suggestions(word: string) {
    if ((await this.wrongWords([word])).length === 0) return undefined;
    this.#checkers ??= this.dictionaries.map(({ path }) => new WordChecker(this.#program!, path));
    const lists = await Promise.all(this.#checkers.map((checker) => checker.suggestions(word)));
    // The first of each language before the second of any.
    const inTurn = Array.from({ length: most }, (_, i) => lists.map((list) => list[i])).flat();
    return [...new Set(inTurn.filter((other) => other !== undefined))].slice(0, most);
  }

  end() {
    for (const program of [...(this.#finders ?? []), ...(this.#checkers ?? [])]) program.end();
  }
}

const withoutHyphen = (word: string) => word.replace(/-$/, "");
