// With the system's own checker and its English dictionary.

import { writeFileSync } from "node:fs";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { SystemSpelling } from "./spelling";
import { systemDictionaries } from "./system-dictionaries";
import { spellChecker } from "./word-checker";

test.runIf(spellChecker() && systemDictionaries().length > 0)(
  "what is wrong has other spellings, and what no dictionary can know is right",
  async () => {
    const spelling = new SystemSpelling();
    onTestFinished(() => spelling.end());
    const words = ["wrold", "don’t", "knwon-", "world", "мир", "not a\nword"];
    expect(await spelling.wrongWords(words)).toEqual(["wrold", "knwon-"]);
    expect(await spelling.suggestions("wrold")).toContain("world");
    expect(await spelling.suggestions("world")).toBeUndefined();
  },
);

test.runIf(spellChecker())(
  "a word of one language is right, whatever signs another has",
  async () => {
    const folder = scratchFolder();
    const dictionary = (language: string, signs: string, word: string) => {
      writeFileSync(path.join(folder, `${language}.aff`), `SET UTF-8\nWORDCHARS ${signs}\n`);
      writeFileSync(path.join(folder, `${language}.dic`), `1\n${word}\n`);
      return { language, path: path.join(folder, language) };
    };
    const spelling = new SystemSpelling([
      dictionary("de", "-.", "Haus"),
      dictionary("en", "'", "doesn't"),
    ]);
    onTestFinished(() => spelling.end());
    expect(await spelling.wrongWords(["doesn't", "Haus", "dosn't"])).toEqual(["dosn't"]);
  },
);
