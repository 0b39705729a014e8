// The dictionaries of the user's languages, as the system has them for all its programs.

import { readdirSync } from "node:fs";
import path from "node:path";
import { userLanguages } from "../user-languages";

type Dictionary = {
  language: string; // as in "de-AT"
  /** The path of its two files, without ".aff" and ".dic". */
  path: string;
};

const folders = ["/usr/share/hunspell", "/usr/local/share/hunspell", "/usr/share/myspell/dicts"];

/** One for each language that has any. English is among them for everybody. */
export function systemDictionaries(
  languages = userLanguages(process.env),
  places = folders,
): Dictionary[] {
  const installed = places.flatMap(dictionariesIn);
  const found = new Map<string, Dictionary>();
  for (const language of languages) {
    const name = language.split("-")[0]!;
    // Where a country has none of its own, that of most speakers, or any.
    const mostSpeakers = `${name}-${new Intl.Locale(name).maximize().region}`;
    const dictionary =
      installed.find((each) => each.language === language) ??
      installed.find((each) => each.language === mostSpeakers) ??
      installed.find((each) => each.language.split("-")[0] === name);
    if (dictionary && !found.has(name)) found.set(name, dictionary);
  }
  return [...found.values()];
}

function dictionariesIn(folder: string): Dictionary[] {
  let files: string[] = [];
  try {
    files = readdirSync(folder).sort();
  } catch {
    // This system keeps them elsewhere.
  }
  return files.flatMap((file) => {
    const name = /^([a-z]{2,3}(?:_[A-Z]{2})?)\.dic$/.exec(file)?.[1];
    if (!name || !files.includes(`${name}.aff`)) return [];
    return [{ language: name.replace("_", "-"), path: path.join(folder, name) }];
  });
}

/** Of its words. None where no spaces part them, so that nobody can look them up. */
export function letters(language: string): RegExp {
  const { script } = new Intl.Locale(language).maximize();
  if (/^(Hans|Hant|Jpan|Khmr|Laoo|Mymr|Thai)$/.test(script!)) return /(?!)/;
  return new RegExp(`\\p{Script=${script === "Kore" ? "Hang" : script}}`, "u");
}
