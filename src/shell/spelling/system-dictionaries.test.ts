import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { userLanguages } from "../user-languages";
import { systemDictionaries } from "./system-dictionaries";

test.each([
  [{ LANG: "de_AT.UTF-8" }, ["de-AT", "en-US"]],
  [{ LANG: "de_CH.UTF-8" }, ["de-DE", "en-US"]], // which has none of its own here
  [{ LANG: "en_GB" }, ["en-GB"]],
  [{ LANGUAGE: "eo:de", LC_ALL: "C.UTF-8", LANG: "fr_FR" }, ["eo", "de-DE", "en-US"]],
  [{ LANG: "fr_FR@euro" }, ["en-US"]], // a word list without its rules is none
])("%j has the dictionaries %j", (environment, expected) => {
  const folder = path.join(scratchFolder(), "hunspell");
  mkdirSync(folder);
  for (const name of ["de_AT", "de_DE", "en_GB", "en_US", "eo"])
    for (const end of ["aff", "dic"]) writeFileSync(path.join(folder, `${name}.${end}`), "");
  writeFileSync(path.join(folder, "fr_FR.dic"), "");
  const found = systemDictionaries(userLanguages(environment), [folder, "/nowhere"]);
  expect(found.map(({ language }) => language)).toEqual(expected);
});
