// Checks spelling by the dictionaries of the system. The browser marks wrong words, but tells
// nobody which, nor what it would write instead: that comes from the same dictionaries.

import type { Spelling } from "../shell";
import { giveDictionaries } from "./browser-dictionaries";
import { systemDictionaries } from "./system-dictionaries";
import { spellChecker, WordChecker } from "./word-checker";
import { wrongWords } from "./wrong-words";

const most = 5; // suggestions

export class SystemSpelling implements Spelling {
  readonly #dictionaries = systemDictionaries();
  #languages: Promise<string[]> | undefined;
  #checkers: WordChecker[] | undefined;

  /** Those that the browser with this profile can check, once it has their dictionaries. */
  languages(profile: string): Promise<string[]> {
    return (this.#languages ??= giveDictionaries(profile, this.#dictionaries));
  }

  async isAvailable() {
    if (process.platform === "win32") return true; // browsers ask the system there; untried
    return ((await this.#languages) ?? []).length > 0;
  }

  /** A word is right if it is so in any of the languages. */
  async suggestions(word: string) {
    if (!/^[\p{L}\p{M}'’-]+$/u.test(word) || !(await this.isAvailable())) return undefined;
    const answers = await Promise.all(this.#start().map((checker) => checker.suggestions(word)));
    const lists = answers.filter((list) => list !== undefined);
    if (lists.length === 0 || lists.length < answers.length) return undefined;
    // The first of each language before the second of any.
    const inTurn = Array.from({ length: most }, (_, i) => lists.map((list) => list[i])).flat();
    return [...new Set(inTurn.filter((other) => other !== undefined))].slice(0, most);
  }

  async wrongWords(words: string[]) {
    const program = spellChecker();
    if (!program) return [];
    let wrong = words.filter((word) => /^[\p{L}\p{M}'’-]+$/u.test(word));
    for (const { path } of this.#dictionaries) {
      const found = new Set(await wrongWords(program, path, wrong));
      wrong = wrong.filter((word) => found.has(word));
    }
    return this.#dictionaries.length > 0 ? wrong : [];
  }

  end() {
    for (const checker of this.#checkers ?? []) checker.end();
  }

  #start(): WordChecker[] {
    const program = spellChecker();
    this.#checkers ??= program
      ? this.#dictionaries.map((dictionary) => new WordChecker(program, dictionary.path))
      : [];
    return this.#checkers;
  }
}
