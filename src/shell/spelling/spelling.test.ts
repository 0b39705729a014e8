// With the system's own checker and its English dictionary.

import { expect, onTestFinished, test } from "vitest";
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
